// System variables: named settings, case-insensitive. Each is stored in the drawing, the profile or the session, or is
// computed when it is read.
#pragma once
#include <functional>
#include <vector>

#include "core/resbuf.h"

enum class VariableHome : uint8_t { kDrawing, kProfile, kSession };
// Constraints on a value in addition to type and limits.
enum class VariableRule : uint8_t {
  kAnyValue,
  kNotZero,
  kAngle,         // radians; shown and typed in the user's angle format
  kLineweight,    // a standard lineweight
  kColor,         // kColor and kTransparency also accept "." (the current value) if that is their initial value
  kTransparency,  // 0 to 90
};

struct SystemVariable {
  const wchar_t* name;
  int type;  // RTSHORT, RTLONG, RTREAL, RTANG, RTSTR, RTPOINT, RT3DPOINT, or RTENAME for a named object
  VariableHome home;
  bool readOnly;                            // for the user; commands can change it with `force`
  const wchar_t* initial;                   // value in a new drawing, profile or session: "0", "1,0,0", "BYLAYER"
  double lowest = -1e300, highest = 1e300;  // for points: limits for each coordinate
  VariableRule rule = VariableRule::kAnyValue;

  OdResBuf initialValue() const;
  bool mayBePoint() const { return *initial == L'.'; }
  // Converts the value to the variable's type. False if it is of another kind or out of range.
  bool convert(OdResBuf& value) const;
};

const std::vector<SystemVariable>& systemVariables();  // sorted by name
const SystemVariable* findVariable(std::wstring_view name);

// False, with the value unchanged, if the variable is unknown or unreadable.
bool getVariable(const wchar_t* name, OdResBuf& value);
// Integers and reals are converted if that is exact. Returns false and changes nothing if the variable is unknown or
// read-only (without `force`), or the value is out of range or of another kind.
bool setVariable(const wchar_t* name, const OdResBuf& value, bool force = false);

// The same with the editor's status codes.
HostStatus kvedGetVar(const wchar_t* name, OdResBuf& value);
HostStatus kvedSetVar(const wchar_t* name, const OdResBuf& value);
HostStatus kvedSetVarEx(const wchar_t* name, const OdResBuf& value, bool force);
bool kvedHasVar(const wchar_t* name);
bool lmdbIsReadOnlySysvar(const wchar_t* name);
// The default name that SETVAR offers. With `chosen`, SETVAR asks for the value at once.
void kvedSetLastVar(const wchar_t* name, bool chosen = false);
const OdString& lastVariableName();
bool isVariableChosen();

// Typed access. For a variable of another kind they return RTERROR and leave the value unchanged.
namespace lmutads {
HostStatus getVar(const wchar_t* name, bool& value);
HostStatus getVar(const wchar_t* name, short& value);
HostStatus getVar(const wchar_t* name, int& value);
HostStatus getVar(const wchar_t* name, double& value);
HostStatus getVar(const wchar_t* name, OdGePoint2d& value);
HostStatus getVar(const wchar_t* name, OdGePoint3d& value);
HostStatus getVar(const wchar_t* name, OdGeVector3d& value);
HostStatus getVar(const wchar_t* name, OdString& value);
// `force` also writes read-only variables: LASTANGLE, PERIMETER, AREA, DISTANCE.
HostStatus setVar(const wchar_t* name, int value, bool force = false);
HostStatus setVar(const wchar_t* name, double value, bool force = false);
HostStatus setVar(const wchar_t* name, const OdGePoint3d& value, bool force = false);
HostStatus setVar(const wchar_t* name, const OdGeVector3d& value, bool force = false);
HostStatus setVar(const wchar_t* name, const OdString& value, bool force = false);
inline HostStatus setVar(const wchar_t* name, const wchar_t* value, bool force = false) {
  return setVar(name, OdString(value), force);
}
}  // namespace lmutads

// The value as a number: shortVariable(L"OSMODE"). Without a drawing, the initial value.
int shortVariable(const wchar_t* name);
double realVariable(const wchar_t* name);

// RAII guard that changes a variable and restores it at the end of the scope.
class TemporaryVariable {
 public:
  explicit TemporaryVariable(const wchar_t* name);  // only saves the value, for the caller to change
  TemporaryVariable(const wchar_t* name, const OdResBuf& value);
  TemporaryVariable(const wchar_t* name, int value);
  TemporaryVariable(const wchar_t* name, double value);
  TemporaryVariable(const TemporaryVariable&) = delete;
  ~TemporaryVariable();

 private:
  OdString name_;
  OdResBuf kept_;
  bool known_;
};

// Hooks for higher-level libraries -------------------------------------------------------------------------------

// Registers functions that compute a variable when it is read, and handle writing. Without `put` it is read-only for
// everybody; an empty `get` removes the functions.
void computeVariable(const wchar_t* name, std::function<OdResBuf()> get, std::function<bool(const OdResBuf&)> put = {});
// Access to the header variables of the current drawing, set by the database. False if there is no drawing or no such
// variable.
extern bool (*readHeaderVariable)(const wchar_t* name, OdResBuf& value);
extern bool (*writeHeaderVariable)(const wchar_t* name, const OdResBuf& value);
// Notifications for variables that aren't in the header; the database sends those for header variables. Names are in
// upper case.
extern void (*variableWillChange)(const wchar_t* name);
extern void (*variableChanged)(const wchar_t* name, bool ok);
