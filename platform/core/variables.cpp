/*
 * Looks up system variables and routes each read and write to the place that holds the value.
 * getVariable and store try the registered functions first, then the drawing's header, the profile
 * or the session map, according to the variable's home. setVariable checks and converts a value
 * before store gets it. The typed getters and setters and TemporaryVariable are built on these
 * three.
 */
#include "core/variables.h"

#include "core/by_name.h"
#include "core/color.h"
#include "core/macro_expression.h"
#include "core/profile.h"
#include "core/upcalls.h"

namespace {

// An empty `put` makes store refuse the value, even when setVariable is forced. A `get` that
// returns RTVOID means that the variable can't be read now.
struct Computed {
  std::function<OdResBuf()> get;
  std::function<bool(const OdResBuf&)> put;
};
// Keyed by the address of the entry in variableTable, so a copy of a SystemVariable wouldn't be
// found.
std::unordered_map<const SystemVariable*, Computed>& computedVariables() {
  static std::unordered_map<const SystemVariable*, Computed> all;
  return all;
}
ByName<OdResBuf>& sessionValues() {
  static ByName<OdResBuf> all;
  return all;
}
ProfileKey profileValues() { return currentProfile() / L"Variables"; }

bool isInteger(int type) { return type == RTSHORT || type == RTLONG; }
bool isReal(int type) { return type == RTREAL || type == RTANG; }
bool isPoint(int type) { return type == RTPOINT || type == RT3DPOINT; }

// The settings file may have been edited by hand: invalid values are ignored.
OdResBuf findInProfile(const SystemVariable& variable) {
  ProfileKey key = profileValues();
  if (!key.hasValue(variable.name)) return variable.initialValue();
  OdResBuf value(variable.type, key.text(variable.name));
  if (isInteger(variable.type)) value = OdResBuf(variable.type, key.integer(variable.name));
  if (isReal(variable.type)) value = OdResBuf(variable.type, key.real(variable.name));
  return variable.convert(value) ? value : variable.initialValue();
}

// Cached until the settings change, since some variables are read for each object.
OdResBuf readProfile(const SystemVariable& variable) {
  struct Known {
    // 0 marks an entry that hasn't been filled, so this relies on profileChanges() being nonzero
    // by the first read.
    uint64_t changes = 0;
    OdResBuf value;
  };
  // Each thread has its own cache and needs no lock for it. An entry is refreshed when it is next
  // read after the count has moved.
  thread_local std::unordered_map<const SystemVariable*, Known> all;
  Known& known = all[&variable];
  if (known.changes != profileChanges()) {
    known.value = findInProfile(variable);
    known.changes = profileChanges();
  }
  return known.value;
}

void writeProfile(const SystemVariable& variable, const OdResBuf& value) {
  if (isInteger(variable.type)) return profileValues().setInteger(variable.name, value.integer());
  if (isReal(variable.type)) return profileValues().setReal(variable.name, value.real());
  profileValues().setText(variable.name, value.text());
}

struct OfferedName {
  OdString name;
  bool chosen = false;
};
OfferedName& offered() {
  static OfferedName last;
  return last;
}

bool isTransparency(const OdString& text) {
  wchar_t* end;
  const long percent = std::wcstol(text.c_str(), &end, 10);
  // The number must fill the whole text: "45" passes, "45%" fails because `end` stops at the
  // percent sign, and a text without digits fails because `end` stays at the start.
  const bool number = end != text.c_str() && !*end && percent >= 0 && percent <= 90;
  return number || equalNoCase(text, L"ByLayer") || equalNoCase(text, L"ByBlock");
}

bool keepsRule(VariableRule rule, const OdResBuf& value) {
  using enum VariableRule;
  OdCmColor color;
  switch (rule) {
    case kNotZero:
      return value.real() != 0;
    case kLineweight:
      return value.real() >= -3 && value.real() == int(OdDb::nearestLineWeight(int(value.real())));
    case kColor:
      return colorFromText(value.text(), true, color);
    case kTransparency:
      return isTransparency(value.text());
    default:
      return true;
  }
}

}  // namespace

// VariableName::indexOf searches the table by halves at compile time, in the same order. An entry
// out of place could make a valid name fail to compile.
static_assert(std::ranges::is_sorted(variableTable, {},
                                     [](const SystemVariable& v) { return std::wstring_view(v.name); }));

std::span<const SystemVariable> systemVariables() { return variableTable; }

const SystemVariable* findVariable(std::wstring_view name) {
  static const auto& all = *new auto(indexByName(systemVariables()));
  return findIn(all, name);
}

// The reference must be to an element of variableTable itself, as the index is the distance from
// its start.
VariableName::VariableName(const SystemVariable& found) : index_(uint16_t(&found - variableTable.data())) {}
const SystemVariable& VariableName::operator*() const { return variableTable[index_]; }

OdResBuf SystemVariable::initialValue(bool metric) const {
  const wchar_t* text = metric ? initial.metric : initial.imperial;
  if (isInteger(type)) return OdResBuf(type, int64_t(std::wcstoll(text, nullptr, 10)));
  if (isReal(type)) return OdResBuf(type, std::wcstod(text, nullptr));
  if (!isPoint(type)) return OdResBuf(type, OdString(text));
  // Coordinates that the text lacks become 0: "1,2" gives 1 and 2, then wcstod finds nothing at
  // the end of the text and returns 0.
  double xyz[3] = {};
  for (double& coordinate : xyz) {
    wchar_t* end = nullptr;
    coordinate = std::wcstod(text, &end);
    text = *end == L',' ? end + 1 : end;
  }
  return OdResBuf(type, OdGePoint3d(xyz[0], xyz[1], xyz[2]));
}

// Converts in place to the variable's own type. When it returns false, `value` may already have
// been altered, so callers must work on a copy or discard it, as setVariable and findInProfile do.
bool SystemVariable::convert(OdResBuf& value) const {
  const bool number = isInteger(value.type) || isReal(value.type);
  if (isPoint(type)) {
    if (!isPoint(value.type)) return false;
    OdGePoint3d point = value.point();
    if (type == RTPOINT) point.z = 0;
    value = OdResBuf(type, point);
    // For points, `lowest` bounds the smaller of x and y.
    return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z) &&
           std::min(point.x, point.y) >= lowest;
  }
  if (!isInteger(type) && !isReal(type)) {
    if (value.type != RTSTR && value.type != type) return false;
    value.type = type;
    // "." alone stands for an empty text, except where it means the current value.
    if (type == RTSTR && value.text() == L".") {
      if (mayBePoint()) return true;
      value = OdResBuf(RTSTR, OdString());
    }
    return keepsRule(rule, value);
  }
  if (!number) return false;
  const double plain = value.real();
  if (!std::isfinite(plain) || plain < lowest || plain > highest || !keepsRule(rule, value)) return false;
  if (isReal(type)) {
    value = OdResBuf(type, plain);
    return true;
  }
  // The type's own range applies besides the table's limits: RTSHORT takes -32768 to 32767.
  // Fractions are refused rather than rounded, so 3.0 becomes 3 and 2.5 fails.
  const double widest = type == RTSHORT ? 32767 : 2147483647;
  if (plain != std::floor(plain) || plain < -widest - 1 || plain > widest) return false;
  value = OdResBuf(type, int64_t(plain));
  return true;
}

bool getVariable(VariableName name, OdResBuf& value) {
  const SystemVariable* variable = &*name;
  auto& computed = computedVariables();
  if (auto at = computed.find(variable); at != computed.end()) {
    OdResBuf result = at->second.get();
    if (result.type == RTVOID) return false;
    value = std::move(result);
    return true;
  }
  if (variable->home == VariableHome::kProfile) {
    value = readProfile(*variable);
    return true;
  }
  if (variable->home == VariableHome::kDrawing && workingDatabase()) {
    OdResBuf result;
    value = readHeaderVariable(variable->name, result) ? result : variable->initialValue();
    // Sets the table's type whatever type code the header gave, because the typed getters test it
    // before they take the value.
    value.type = variable->type;
    return true;
  }
  // Also reached by drawing variables when there is no working database. store puts them into the
  // same map, so a value set then can be read back until a drawing is there.
  auto at = sessionValues().find(variable->name);
  value = at != sessionValues().end() ? at->second : variable->initialValue();
  return true;
}

bool getVariableForText(const OdString& name, OdResBuf& value) {
  const SystemVariable* variable = findVariable(name);
  const bool isOfDrawing = variable && variable->home == VariableHome::kDrawing;
  const bool isForTitleBlocks = equalNoCase(name, L"LOGINNAME") || equalNoCase(name, L"DATE");
  return (isOfDrawing || isForTitleBlocks) && getVariable(*variable, value);
}

static bool store(const SystemVariable& variable, const OdResBuf& value) {
  auto computed = computedVariables().find(&variable);
  if (computed != computedVariables().end()) {
    if (!computed->second.put) return false;
    // Announced before the change and reported after it, with the outcome, so a failed `put` still
    // completes the pair. The drawing branch below sends neither notice itself.
    variableWillChange(variable.name);
    const bool done = computed->second.put(value);
    variableChanged(variable.name, done);
    return done;
  }
  if (variable.home == VariableHome::kDrawing && workingDatabase()) {
    return writeHeaderVariable(variable.name, value);
  }
  variableWillChange(variable.name);
  if (variable.home == VariableHome::kProfile) {
    writeProfile(variable, value);
  } else {
    sessionValues()[variable.name] = value;
  }
  variableChanged(variable.name, true);
  return true;
}

bool setVariable(VariableName name, const OdResBuf& given, bool force) {
  OdResBuf value = given;
  // convert must succeed before store sees the value, since store checks neither range nor rule.
  // `force` lifts the read-only flag alone.
  return (force || !name->readOnly) && name->convert(value) && store(*name, value);
}

void computeVariable(VariableName name, std::function<OdResBuf()> get, std::function<bool(const OdResBuf&)> put) {
  if (!get) {
    computedVariables().erase(&*name);
  } else {
    computedVariables()[&*name] = {std::move(get), std::move(put)};
  }
}

HostStatus kvedGetVar(const wchar_t* name, OdResBuf& value) {
  const SystemVariable* variable = findVariable(name);
  return variable && getVariable(*variable, value) ? RTNORM : RTERROR;
}
HostStatus kvedSetVar(const wchar_t* name, const OdResBuf& value) {
  const SystemVariable* variable = findVariable(name);
  return variable && setVariable(*variable, value) ? RTNORM : RTERROR;
}
bool kvedHasVar(const wchar_t* name) { return findVariable(name); }
void kvedSetLastVar(const wchar_t* name, bool chosen) { offered() = {OdString(name).upper(), chosen}; }
const OdString& lastVariableName() { return offered().name; }
bool isVariableChosen() { return offered().chosen; }

namespace lmutads {

// Tests the type before taking the value, so a real variable read into an int gives RTERROR
// instead of being cut.
template <class T, class Take>
static HostStatus read(VariableName name, T& value, bool (*fits)(int type), Take take) {
  OdResBuf found;
  if (!getVariable(name, found) || !fits(found.type)) return RTERROR;
  value = take(found);
  return RTNORM;
}

HostStatus getVar(VariableName name, bool& value) {
  return read(name, value, isInteger, [](const OdResBuf& v) { return v.integer() != 0; });
}
HostStatus getVar(VariableName name, int& value) {
  return read(name, value, isInteger, [](const OdResBuf& v) { return int(v.integer()); });
}
HostStatus getVar(VariableName name, double& value) {
  return read(name, value, isReal, [](const OdResBuf& v) { return v.real(); });
}
HostStatus getVar(VariableName name, OdGePoint2d& value) {
  return read(name, value, isPoint, [](const OdResBuf& v) { return v.point().convert2d(); });
}
HostStatus getVar(VariableName name, OdString& value) {
  return read(
      name, value, [](int type) { return type == RTSTR; }, [](const OdResBuf& v) { return v.text(); });
}

static HostStatus write(VariableName name, const OdResBuf& value, bool force) {
  return setVariable(name, value, force) ? RTNORM : RTERROR;
}
HostStatus setVar(VariableName name, int value, bool force) { return write(name, OdResBuf(RTLONG, value), force); }
HostStatus setVar(VariableName name, double value, bool force) { return write(name, OdResBuf(RTREAL, value), force); }
HostStatus setVar(VariableName name, const OdGePoint3d& value, bool force) {
  return write(name, OdResBuf(RT3DPOINT, value), force);
}
HostStatus setVar(VariableName name, const OdGeVector3d& value, bool force) {
  return setVar(name, value.asPoint(), force);
}
HostStatus setVar(VariableName name, const OdString& value, bool force) {
  return write(name, OdResBuf(RTSTR, value), force);
}

}  // namespace lmutads

// The initial value is used when a computed variable returns RTVOID, so the four functions below
// have a value to return but can't report the failure.
static OdResBuf valueOrInitial(VariableName name) {
  OdResBuf value;
  return getVariable(name, value) ? value : name->initialValue();
}
int shortVariable(VariableName name) { return int(valueOrInitial(name).integer()); }
double realVariable(VariableName name) { return valueOrInitial(name).real(); }
OdString textVariable(VariableName name) { return valueOrInitial(name).text(); }
OdGePoint3d pointVariable(VariableName name) { return valueOrInitial(name).point(); }

// `kept_` must be declared before `known_`: members are initialized in that order, and getVariable
// writes to `kept_` while `known_` is being initialized.
TemporaryVariable::TemporaryVariable(VariableName name) : name_(name), known_(getVariable(name, kept_)) {}
// Saves first through the other constructor. If setVariable refuses the value, the variable is
// unchanged and the destructor finds nothing to restore.
TemporaryVariable::TemporaryVariable(VariableName name, const OdResBuf& value) : TemporaryVariable(name) {
  if (known_) setVariable(name, value);
}
TemporaryVariable::TemporaryVariable(VariableName name, int value)
    : TemporaryVariable(name, OdResBuf(RTSHORT, value)) {}
TemporaryVariable::TemporaryVariable(VariableName name, double value)
    : TemporaryVariable(name, OdResBuf(RTREAL, value)) {}
TemporaryVariable::~TemporaryVariable() {
  OdResBuf now;
  // without checks: files may contain values that a user couldn't set
  if (known_ && getVariable(name_, now) && !(now == kept_)) store(*name_, kept_);
}
