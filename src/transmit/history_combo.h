// A list of the folders that were used before, the last one first, as paths are on this machine. The profile keeps it.
#pragma once
#include "core/profile.h"
#include "windows/controls.h"

class CHistoryCombo : public CComboBox {
 public:
  static constexpr int kMost = 100;
  void loadHistory(const ProfileKey& key, const OdString& prefix, const OdString& shown);
  void addString(const OdString& folder) const;  // to the top, once
  void saveHistory() const;
  OdString text() const { return GetWindowText().trim(); }
  OdString folder() const;          // the same as a full path
  void browse(CWnd* dialog) const;  // for another folder
  // Whether packages can go there, or their sources lie below it. False: the user was told why not, and types anew.
  bool checkDestination() const;  // a missing folder is made when the one above it exists
  bool checkRoot(const OdString& whenEmpty) const;

 private:
  struct Faults {
    OdString empty, missing;
  };
  bool check(const Faults& faults, bool makes) const;

  ProfileKey key_;
  OdString prefix_;
};
