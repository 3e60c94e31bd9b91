// Lists the hatch patterns that are available by name, for -HATCH and the dialogs.
#pragma once
#include <set>
#include <vector>

#include "core/result.h"
#include "core/text.h"

class OdDbHatch;

struct SiglePattern {
  OdString name, description;  // as in the file, including blanks
  OdString file;
  OdString shownDescription() const;  // translated
};

class CKvPatternEnum {
 public:
  using Patterns = std::vector<SiglePattern>;
  enum Target { kStandard, kAdditional };

  void loadAllPatterns();
  void loadStandardPatterns();     // in inches or millimetres, depending on the drawing
  void loadUserPatterns();         // from the user's own pattern file
  void loadSupportPathPatterns();  // from all pattern files in the support folders
  bool readPatternFile(const OdString& path, Target target);
  // `header` is "name" or "name,description"; returns the index.
  int addPattern(std::wstring_view header, Target target);
  void clear();

  const Patterns& standard() const { return lists_[kStandard]; }
  const Patterns& additional() const { return lists_[kAdditional]; }
  // Ignores case and a leading *, _, _* or *_.
  static bool hasPattern(const Patterns& patterns, std::wstring_view name);
  // Prints all patterns, or only those that match the wildcards. If none do, prints a message and returns RTERROR.
  HostStatus listPatterns(const wchar_t* filter = nullptr) const;

 private:
  Patterns lists_[2];
  std::set<OdString, LessNoCase> known_[2];  // the first pattern with a name takes precedence
};

// Saves the hatch's pattern for use in all drawings, and returns its name: another one if the user has a different
// pattern with that name.
OdString keptPattern(const OdDbHatch& hatch);

// The name and lines of a pattern that the program doesn't ship, to use it on another computer. Empty for others.
OdString ownPattern(const OdDbHatch& hatch);
// Saves such a pattern unless there is one with its name.
void providePattern(OdString pattern);

OdString placeOfOwnPatterns();  // a sentence that names the folder for the user's pattern files; creates the folder

// The user's support folders, up to the first empty entry. False if the profile has none.
bool getSupportFolders(std::vector<OdString>& folders);
