// Combo box with recently used folders, latest first, stored in the profile. Paths are in the notation of this machine.
#pragma once
#include "core/profile.h"
#include "windows/controls.h"

class CHistoryCombo : public CComboBox {
 public:
  static constexpr int kMost = 100;
  void loadHistory(const ProfileKey& key, const OdString& prefix, const OdString& shown);
  void addString(const OdString& folder) const;  // moves it to the top if it exists already
  void saveHistory() const;
  OdString text() const { return GetWindowText().trim(); }
  OdString folder() const;          // the text as a full path
  void browse(CWnd* dialog) const;  // opens a dialog to choose another folder
  // These check whether the folder is usable as a destination, or as the root folder of the sources. On failure they
  // show a message and return false.
  bool checkDestination() const;  // creates a missing folder if its parent exists
  bool checkRoot(const OdString& whenEmpty) const;

 private:
  struct Faults {
    OdString empty, missing;
  };
  bool check(const Faults& faults, bool makes) const;

  ProfileKey key_;
  OdString prefix_;
};
