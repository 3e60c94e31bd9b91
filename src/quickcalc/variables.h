// Variables of the calculator: texts to be inserted, kept by name in categories, in a file of the user.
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
  QuickVariable* variable(const OdString& name);  // in whatever category; names are unique
  QuickCategory* categoryOf(const OdString& variable);
  void removeVariable(const OdString& name);
  void removeCategory(const OdString& name);
  OdString freeCategoryName();
  OdString freeVariableName();

  // A missing file gives none; from a damaged one the usual ones are made.
  void load();
  void takeNew() {  // what other programs have kept meanwhile, before a change
    if (!hasTold_) load();
  }
  bool save();  // false, and told once, when the file can't be written

 private:
  bool hasTold_ = false;
};

QuickVariables& quickVariables();  // those of the user: all calculators share them

constexpr wchar_t notInVariableNames[] = L" ~!@#$%^*()-+:;.,\"<>/\\?|=[]{}";
constexpr wchar_t notInCategoryNames[] = L",.!<>@";
