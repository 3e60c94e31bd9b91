// The file of an extraction (.dxe): what the user has chosen on the pages of the wizard.
#pragma once
#include <map>
#include <set>
#include <vector>

#include "core/text.h"

using ChoiceLines = std::vector<std::vector<OdString>>;  // what a line is about, then its values

struct SavedChoices {
  std::map<int, ChoiceLines> pages;  // by the numbers of their templates
  std::set<int> unseen;              // pages that don't show yet what was read

  bool read(const OdString& path);  // false: it isn't such a file. An empty one has no choices
  bool write(const OdString& path) const;
  void removePaths();  // bare names tell what it took and made

 private:
  std::vector<OdString*> files();  // what it took and made: full paths here, in the file they lead from its folder
};
