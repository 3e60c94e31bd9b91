// The user's variables of the calculator: named expressions in categories, stored in a file.
#pragma once
#include <vector>

#include "core/text.h"

struct QuickVariable {
  enum Type { kFunction, kWhole, kReal, kVector };
  OdString name;
  int type = kFunction;
  OdString value, description;
};

struct QuickCategory {
  OdString name, description;
  std::vector<QuickVariable> variables;
};

class QuickVariables {
 public:
  std::vector<QuickCategory> categories;

  QuickCategory* category(const OdString& name);
  QuickVariable* variable(const OdString& name);  // searches all categories, since names are unique
  QuickCategory* categoryOf(const OdString& variable);
  void removeVariable(const OdString& name);
  void removeCategory(const OdString& name);
  OdString freeCategoryName();
  OdString freeVariableName();

  // If the file doesn't exist, there are no variables. A damaged file is replaced by the sample variables.
  void load();
  void reload() {  // call before a change: reloads the file, since another instance of the program may have changed it
    if (!hasReportedError_) load();
  }
  bool save();  // returns false if the file can't be written; prints the error only once

 private:
  bool hasReportedError_ = false;
};

QuickVariables& quickVariables();  // shared by all calculators

constexpr wchar_t notInVariableNames[] = L" ~!@#$%^*()-+:;.,\"<>/\\?|=[]{}";
constexpr wchar_t notInCategoryNames[] = L",.!<>@";
