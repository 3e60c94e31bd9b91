// A list of the folders that were used before, the last one first. The profile keeps it.
#pragma once
#include "core/profile.h"
#include "windows/controls.h"

class CHistoryCombo : public CComboBox {
 public:
  static constexpr int kMost = 100;
  void loadHistory(const ProfileKey& key, const OdString& prefix, const OdString& shown);
  void addString(const OdString& text) const;  // to the top, once
  void saveHistory() const;
  OdString text() const { return GetWindowText().trim(); }
  void browse(CWnd* dialog) const;  // for another folder
  // Asks for a folder that exists; a missing one is made when `makes` is set and its parent exists. False: the user was
  // told what is wrong, and types anew.
  struct Faults {
    OdString empty, bad, missing;
  };
  bool check(const Faults& faults, bool makes) const;

 private:
  ProfileKey key_;
  OdString prefix_;
};
