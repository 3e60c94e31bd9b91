// System variables: named settings, case-insensitive. Each is stored in the drawing, the profile or the session, or is
// computed when it is read.
//
//   if (shortVariable(L"ORTHOMODE")) lmutads::setVar(L"SNAPANG", realVariable(L"SNAPANG") + angle);
#pragma once
#include <functional>
#include <span>

#include "core/variable_table.h"

std::span<const SystemVariable> systemVariables();  // sorted by name
const SystemVariable* findVariable(std::wstring_view name);

// A system variable, given by its name in capitals. A name that isn't in the table doesn't compile.
class VariableName {
 public:
  consteval VariableName(const wchar_t* name) : index_(indexOf(name)) {}
  VariableName(const SystemVariable& found);  // for names known only at run time: *findVariable(name)
  const SystemVariable& operator*() const;
  const SystemVariable* operator->() const { return &**this; }
  bool operator==(const VariableName&) const = default;

 private:
  static void thereIsNoVariableOfThisName() {}
  static consteval uint16_t indexOf(std::wstring_view name) {
    size_t low = 0, high = variableTable.size();
    while (low < high) {
      const size_t middle = (low + high) / 2;
      const int order = name.compare(variableTable[middle].name);
      if (order == 0) return uint16_t(middle);
      if (order < 0) {
        high = middle;
      } else {
        low = middle + 1;
      }
    }
    thereIsNoVariableOfThisName();
    return 0;
  }

  uint16_t index_;
};

// The current value. Without a drawing, the initial value.
int shortVariable(VariableName name);
double realVariable(VariableName name);
OdString textVariable(VariableName name);
OdGePoint3d pointVariable(VariableName name);

// For values of any type. False, with the value unchanged, if the variable can't be read now.
bool getVariable(VariableName name, OdResBuf& value);
// Integers and reals are converted if that is exact. Returns false and changes nothing if the variable is read-only
// (without `force`), or the value is out of range or of another kind.
bool setVariable(VariableName name, const OdResBuf& value, bool force = false);

// For names that users type.
HostStatus kvedGetVar(const wchar_t* name, OdResBuf& value);
HostStatus kvedSetVar(const wchar_t* name, const OdResBuf& value);
bool kvedHasVar(const wchar_t* name);
// The default name that SETVAR offers. With `chosen`, SETVAR asks for the value at once.
void kvedSetLastVar(const wchar_t* name, bool chosen = false);
const OdString& lastVariableName();
bool isVariableChosen();

namespace lmutads {
// For templates. Returns RTERROR and leaves the value unchanged if the variable is of another kind.
HostStatus getVar(VariableName name, bool& value);
HostStatus getVar(VariableName name, int& value);
HostStatus getVar(VariableName name, double& value);
HostStatus getVar(VariableName name, OdGePoint2d& value);
HostStatus getVar(VariableName name, OdString& value);
// `force` also writes read-only variables: LASTANGLE, PERIMETER, AREA, DISTANCE.
HostStatus setVar(VariableName name, int value, bool force = false);
HostStatus setVar(VariableName name, double value, bool force = false);
HostStatus setVar(VariableName name, const OdGePoint3d& value, bool force = false);
HostStatus setVar(VariableName name, const OdGeVector3d& value, bool force = false);
HostStatus setVar(VariableName name, const OdString& value, bool force = false);
inline HostStatus setVar(VariableName name, const wchar_t* value, bool force = false) {
  return setVar(name, OdString(value), force);
}
}  // namespace lmutads

// RAII guard that changes a variable and restores it at the end of the scope.
class TemporaryVariable {
 public:
  explicit TemporaryVariable(VariableName name);  // only saves the value, for the caller to change
  TemporaryVariable(VariableName name, const OdResBuf& value);
  TemporaryVariable(VariableName name, int value);
  TemporaryVariable(VariableName name, double value);
  TemporaryVariable(const TemporaryVariable&) = delete;
  ~TemporaryVariable();

 private:
  VariableName name_;
  OdResBuf kept_;
  bool known_;
};

// Hooks for higher-level libraries -------------------------------------------------------------------------------

// Registers functions that compute a variable when it is read, and handle writing. Without `put` it is read-only for
// everybody; an empty `get` removes the functions.
void computeVariable(VariableName name, std::function<OdResBuf()> get, std::function<bool(const OdResBuf&)> put = {});
