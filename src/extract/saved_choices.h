// The file of an extraction (.dxe), with the user's choices on each page of the wizard.
#pragma once
#include <map>
#include <set>
#include <vector>

#include "core/text.h"

using ChoiceLines = std::vector<std::vector<OdString>>;  // keyword and values of each line

struct SavedChoices {
  std::map<int, ChoiceLines> pages;  // by template number
  std::set<int> unseen;              // pages that haven't shown their choices yet

  bool read(const OdString& path);  // false: another format. An empty file has no choices
  bool write(const OdString& path) const;

 private:
  std::vector<OdString*> files();  // absolute in memory, relative in the file
};
