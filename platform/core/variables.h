// System variables: settings by name, case ignored. Each lives in the drawing, the profile or the session,
// or is computed when it is read.
#pragma once
#include <functional>
#include <vector>

#include "core/resbuf.h"

enum class VariableHome : uint8_t { kDrawing, kProfile, kSession };
// What a value has to be beside its type and limits.
enum class VariableRule : uint8_t {
  kAnyValue,
  kNotZero,
  kAngle,         // radians; users type and see it in their angle format
  kLineweight,    // one that exists
  kColor,         // these two may also be a point, the current one, when they begin as that
  kTransparency,  // 0 to 90
};

struct SystemVariable {
  const wchar_t* name;
  int type;  // RTSHORT, RTLONG, RTREAL, RTANG, RTSTR, RTPOINT, RT3DPOINT, or RTENAME: an object given by its name
  VariableHome home;
  bool readOnly;                            // changed by commands that force it, never by the user
  const wchar_t* initial;                   // in a new drawing, profile or session: "0", "1,0,0", "BYLAYER"
  double lowest = -1e300, highest = 1e300;  // for points: of each coordinate
  VariableRule rule = VariableRule::kAnyValue;

  OdResBuf initialValue() const;
  bool mayBePoint() const { return *initial == L'.'; }
  // The value in the type of the variable; false when it is of another kind or out of range.
  bool convert(OdResBuf& value) const;
};

const std::vector<SystemVariable>& systemVariables();  // in order of name
const SystemVariable* findVariable(std::wstring_view name);

// Unknown or unreadable: false, the value untouched.
bool getVariable(const wchar_t* name, OdResBuf& value);
// Integers and reals convert into each other when that is exact. Unknown, out of range, of another kind, or
// read-only and not forced: false, nothing changed.
bool setVariable(const wchar_t* name, const OdResBuf& value, bool force = false);

// The same with the editor's statuses.
HostStatus kvedGetVar(const wchar_t* name, OdResBuf& value);
HostStatus kvedSetVar(const wchar_t* name, const OdResBuf& value);
HostStatus kvedSetVarEx(const wchar_t* name, const OdResBuf& value, bool force);
bool kvedHasVar(const wchar_t* name);
bool lmdbIsReadOnlySysvar(const wchar_t* name);
// The name that SETVAR offers; with `chosen` it asks for the value at once.
void kvedSetLastVar(const wchar_t* name, bool chosen = false);
const OdString& lastVariableName();
bool isVariableChosen();

// Typed: a variable of another kind gives RTERROR and leaves the value as it was.
namespace lmutads {
HostStatus getVar(const wchar_t* name, bool& value);
HostStatus getVar(const wchar_t* name, short& value);
HostStatus getVar(const wchar_t* name, int& value);
HostStatus getVar(const wchar_t* name, double& value);
HostStatus getVar(const wchar_t* name, OdGePoint2d& value);
HostStatus getVar(const wchar_t* name, OdGePoint3d& value);
HostStatus getVar(const wchar_t* name, OdGeVector3d& value);
HostStatus getVar(const wchar_t* name, OdString& value);
// Force also writes the read-only ones: LASTANGLE, PERIMETER, AREA, DISTANCE.
HostStatus setVar(const wchar_t* name, int value, bool force = false);
HostStatus setVar(const wchar_t* name, double value, bool force = false);
HostStatus setVar(const wchar_t* name, const OdGePoint3d& value, bool force = false);
HostStatus setVar(const wchar_t* name, const OdGeVector3d& value, bool force = false);
HostStatus setVar(const wchar_t* name, const OdString& value, bool force = false);
inline HostStatus setVar(const wchar_t* name, const wchar_t* value, bool force = false) {
  return setVar(name, OdString(value), force);
}
}  // namespace lmutads

// The value as a number, for code that only asks: shortVariable(L"OSMODE"). Without a drawing that of a new one.
int shortVariable(const wchar_t* name);
double realVariable(const wchar_t* name);

// Changes a variable and puts it back at the end of the scope.
class TemporaryVariable {
 public:
  explicit TemporaryVariable(const wchar_t* name);  // keeps the value, to be changed later
  TemporaryVariable(const wchar_t* name, const OdResBuf& value);
  TemporaryVariable(const wchar_t* name, int value) : TemporaryVariable(name, OdResBuf(RTSHORT, value)) {}
  TemporaryVariable(const wchar_t* name, double value) : TemporaryVariable(name, OdResBuf(RTREAL, value)) {}
  TemporaryVariable(const TemporaryVariable&) = delete;
  ~TemporaryVariable();

 private:
  OdString name_;
  OdResBuf kept_;
  bool known_;
};

// Where later libraries plug in ---------------------------------------------------------------------------------

// A variable that is worked out at each reading, and perhaps written. An empty `put` makes it read-only for all, an
// empty `get` ends it.
void computeVariable(const wchar_t* name, std::function<OdResBuf()> get, std::function<bool(const OdResBuf&)> put = {});
// The header of the current drawing: set by the database. False when there is no drawing or no such value.
extern bool (*readHeaderVariable)(const wchar_t* name, OdResBuf& value);
extern bool (*writeHeaderVariable)(const wchar_t* name, const OdResBuf& value);
// Told about each change that is not the header's; the database tells about those itself. Names in capitals.
extern void (*variableWillChange)(const wchar_t* name);
extern void (*variableChanged)(const wchar_t* name, bool ok);
