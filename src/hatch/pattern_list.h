// The hatch patterns that a user can name: what -HATCH checks a typed name against and lists at "?".
#pragma once
#include <set>
#include <vector>

#include "core/result.h"
#include "core/text.h"

class OdDbHatch;

struct SiglePattern {
  OdString name, description;  // as they stand in the file, blanks included
  OdString file;
  OdString shownDescription() const;  // in the user's language
};

class CKvPatternEnum {
 public:
  using Patterns = std::vector<SiglePattern>;
  enum Target { kStandard, kAdditional };

  void loadAllPatterns();
  void loadStandardPatterns();  // for inches or millimetres, as the drawing measures
  void loadUserPatterns();      // the user's own file
  // Of each pattern file of the support folders the pattern that is called like it: no other can be found by its name.
  void loadSupportPathPatterns();
  bool readPatternFile(const OdString& path, Target target);
  int addPattern(std::wstring_view header, Target target);  // "name" or "name,description"; its index
  void clear();

  const Patterns& standard() const { return lists_[kStandard]; }
  const Patterns& additional() const { return lists_[kAdditional]; }
  // Ignores case, and one of the marks * _ _* *_ before the name.
  static bool hasPattern(const Patterns& patterns, std::wstring_view name);
  // Prints the standard ones, or those whose names match the wildcards. RTERROR, and a message, when none does.
  HostStatus listPatterns(const wchar_t* filter = nullptr) const;

 private:
  Patterns lists_[2];
  std::set<OdString, LessNoCase> known_[2];  // the first of a name counts
};

// The name by which a tool finds it: kept for all drawings, unless another file of the user's has it.
OdString keptPattern(const OdDbHatch& hatch);

// The user's list of folders, up to the first empty entry. False when the profile has none.
bool getSupportFolders(std::vector<OdString>& folders);
