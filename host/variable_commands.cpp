// SETVAR shows and changes system variables. Their names typed as commands lead here too.
#include "core/units.h"
#include "core/variables.h"
#include "core/wildcards.h"
#include "editor/command_stack.h"
#include "editor/input.h"
#include "host_commands.h"

static OdString shownValue(const OdResBuf& value) {
  switch (value.type) {
    case RTSHORT:
    case RTLONG:
      return formatText(L"%d", value.integer());
    case RTREAL:
      return kvdbRToS(value.real());
    case RTANG:
      return kvdbRawAngToS(value.real());
    case RTPOINT:
    case RT3DPOINT: {
      const OdGePoint3d p = value.point();
      const OdString xy = kvdbRToS(p.x) + L"," + kvdbRToS(p.y);
      return value.type == RTPOINT ? xy : OdString(xy + L"," + kvdbRToS(p.z));
    }
    default:
      return L"\"" + value.text() + L"\"";
  }
}

static void listVariables() {
  OdString pattern;
  if (kvedGetString(false, L"\nVariables to list <*>: ", pattern) != RTNORM) return;
  if (pattern.empty()) pattern = L"*";
  for (const SystemVariable& variable : systemVariables()) {
    OdResBuf value;
    if (!kvutWcMatchEx(variable.name, pattern) || !getVariable(variable.name, value)) continue;
    kvutPrintf(L"\n%-24s %s%s", variable.name, shownValue(value), variable.readOnly ? L"  (read only)" : L"");
  }
}

// RTNORM with a new value, RTNONE to keep the old one.
static HostStatus askValue(const SystemVariable& variable, const OdString& prompt, OdResBuf& value) {
  HostStatus status = RTCAN;
  switch (variable.type) {
    case RTSHORT:
    case RTLONG: {
      int number = 0;
      status = kvedGetInt(prompt, number);
      value = OdResBuf(RTLONG, number);
      return status;
    }
    case RTREAL: {
      double number = 0;
      status = kvedGetReal(prompt, number);
      value = OdResBuf(RTREAL, number);
      return status;
    }
    case RTANG: {
      double angle = 0;
      status = kvedGetRawAngle(nullptr, prompt, angle);
      value = OdResBuf(RTANG, angle);
      return status;
    }
    case RTPOINT:
    case RT3DPOINT: {
      OdGePoint3d point;
      status = kvedGetPoint(nullptr, prompt, point);
      value = OdResBuf(variable.type, point);
      return status;
    }
    default: {
      OdString text;
      status = kvedGetString(true, prompt, text);
      if (status == RTNORM && text.empty()) return RTNONE;
      value = OdResBuf(RTSTR, text == L"." ? OdString() : text);  // a point alone stands for no text
      return status;
    }
  }
}

static void change(const SystemVariable& variable) {
  OdResBuf value;
  getVariable(variable.name, value);
  kvedSetLastVar(variable.name);
  if (variable.readOnly) return kvutPrintf(L"\n%s = %s (read only)", variable.name, shownValue(value));
  const OdString prompt = formatText(L"\nNew value for %s <%s>: ", variable.name, shownValue(value));
  while (askValue(variable, prompt, value) == RTNORM && !setVariable(variable.name, value)) {
    kvutPrintf(variable.lowest > -1e300 ? L"\nIt takes values from %g to %g." : L"\nThat is no value for it.",
               variable.lowest, variable.highest);
    kvedTerminalLsp();
  }
}

static void setvarCommand() {
  const OdString& last = lastVariableName();
  const OdString prompt =
      last.empty() ? OdString(L"\nVariable name or [?]: ") : formatText(L"\nVariable name or [?] <%s>: ", last);
  OdString name;
  if (kvedGetString(false, prompt, name) != RTNORM) return;
  if (name == L"?") return listVariables();
  const SystemVariable* variable = findVariable(name.empty() ? last : name);
  variable ? change(*variable) : kvutPrintf(L"\nThere is no variable %s. SETVAR ? lists them.", name);
}

void addVariableCommands() { addHostCommand(L"SETVAR", setvarCommand, kTransparentCommand); }
