// The command SETVAR: shows and changes system variables. Also runs when the name of a variable is typed as a command.
#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "core/wildcards.h"
#include "database/block_record.h"
#include "database/external_references.h"
#include "database/styles/dimension_settings.h"
#include "editor/command_stack.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/imported_tool.h"
#include "editor/input.h"
#include "editor/refusal.h"
#include "host_commands.h"
#include "services/default_scales.h"

// Shows angles with full precision, whatever AUPREC is. Only directions are shown as bearings.
static OdString shownAngle(const SystemVariable& variable, double radians) {
  // Only these four hold a direction. With surveyor's units, TEXTANGLE can read as a bearing,
  // while an angle under any other name falls back to degrees, minutes and seconds.
  const OdString directions[] = {L"ANGBASE", L"LASTANGLE", L"SNAPANG", L"TEXTANGLE"};
  NumberStyle style = angularStyle();
  if (style.unit == kSurveyor && !std::ranges::count(directions, variable.name)) style.unit = kDegMinSec;
  const bool decimals = style.unit != kDegMinSec && style.unit != kSurveyor;
  // Raises the precision but never lowers it: 2 becomes 8 with decimal units and 4 with minutes
  // and seconds, while a higher setting stays.
  style.precision = std::max(style.precision, decimals ? 8 : 4);
  style.dimzin = 8;  // suppress trailing zeros
  return angleText(radians, style);
}

// Numbers are always decimal, never in feet, since many variables are factors.
constexpr int decimals = 8;

// Whether the value is a character code.
static bool isCharacter(const SystemVariable& variable) { return OdString(variable.name) == L"DIMDSEP"; }

// The two special cases must come before the switch, because by type alone a character code or an
// angle would print as a bare number. A DIMDSEP of 46 is shown as "." in quotes. change() uses
// this for the current value in the prompt and for a refused answer, so it has to cope with values
// that the variable itself would not accept.
static OdString shownValue(const SystemVariable& variable, const OdResBuf& value) {
  if (isCharacter(variable)) return L"\"" + OdString(1, wchar_t(value.integer())) + L"\"";
  if (variable.rule == VariableRule::kAngle) return shownAngle(variable, value.real());
  switch (value.type) {
    case RTSHORT:
    case RTLONG:
      return formatText(L"%d", value.integer());
    case RTREAL:
      return plainNumber(value.real(), decimals);
    case RTPOINT:
    case RT3DPOINT: {
      const OdGePoint3d p = value.point();
      const OdString xy = plainNumber(p.x, decimals) + L"," + plainNumber(p.y, decimals);
      // A 2D point is shown without z.
      return value.type == RTPOINT ? xy : OdString(xy + L"," + plainNumber(p.z, decimals));
    }
    default:
      return L"\"" + value.text() + L"\"";
  }
}

static void listVariables() {
  OdString pattern;
  if (kvedGetString(false, Text{0, L"\nVariables to list <*>: "}, pattern) != RTNORM) return;
  // Enter lists everything, whereas a cancelled prompt has already returned.
  if (pattern.empty()) pattern = L"*";
  for (const SystemVariable& variable : systemVariables()) {
    OdResBuf value;
    // The name is tested first, so only matching variables are read. One whose value can't be read
    // is left out of the list.
    if (!kvutWcMatchEx(variable.name, pattern) || !getVariable(variable, value)) continue;
    kvutPrintf(L"\n%-24s %s%s", variable.name, shownValue(variable, value),
               variable.readOnly ? Text{0, L"  (read only)"} : L"");
  }
}

// Texts are shown in quotes and may be typed with quotes.
static HostStatus askTextValue(const OdString& prompt, OdString& text) {
  const HostStatus status = kvedGetString(true, prompt, text);
  // Enter alone becomes RTNONE, which keeps the old value. To set an empty text the user types two
  // quotes: these have length 2, pass this test and are reduced to nothing below, with RTNORM.
  if (status != RTNORM || text.empty()) return status == RTNORM ? RTNONE : status;
  // A single quote character has length 1 and is kept as it is, since one character can't be both
  // the opening and the closing quote.
  if (text.size() > 1 && text.starts_with(L'"') && text.ends_with(L'"')) text = text.mid(1, text.getLength() - 2);
  return RTNORM;
}

// Repeats until there is exactly one character or the prompt ends otherwise. Quotes are already
// removed, so a comma typed with or without them gives the code 44. Two quotes alone leave an
// empty text, which is refused here and not taken as Enter.
static HostStatus askCharacter(const OdString& prompt, OdResBuf& value) {
  for (OdString text;;) {
    const HostStatus status = askTextValue(prompt, text);
    if (status != RTNORM) return status;
    if (text.size() == 1) {
      value = OdResBuf(RTSHORT, int(text[0]));
      return RTNORM;
    }
    refuse(Text{0, L"\nOne character is required."});
  }
}

// RTNORM for a new value, RTNONE to keep the old one.
static HostStatus askValue(const SystemVariable& variable, const OdString& prompt, OdResBuf& value) {
  HostStatus status = RTCAN;
  if (isCharacter(variable)) return askCharacter(prompt, value);
  switch (variable.type) {
    case RTSHORT:
    case RTLONG: {
      int number = 0;
      // The limits are doubles and may lie far outside the range of an int, so they are cut to
      // this width before the conversion, which would otherwise be undefined. An upper limit of
      // 1e300 becomes 32767 for a short variable.
      const double widest = variable.type == RTSHORT ? 32767 : 2147483647;
      // A variable that takes just 0 and 1 also accepts the words ON and OFF, which are turned
      // into 1 and 0 below.
      const bool isSwitch = variable.lowest == 0 && variable.highest == 1;
      if (isSwitch) kvedInitGet(0, L"ON OFF");
      status = kvedGetIntInRange(prompt, int(std::max(variable.lowest, -widest)),
                                 int(std::min(variable.highest, widest)), number);
      if (status == RTKWORD) {
        number = chosenKeyword() == L"ON";
        status = RTNORM;
      }
      // The value is filled in whatever the status is, so callers may use it only after RTNORM.
      // Short variables also get their answer as RTLONG.
      value = OdResBuf(RTLONG, number);
      return status;
    }
    case RTREAL:
    case RTANG: {
      double number = 0;
      // The rule decides here, not the type, just as in shownValue(), so that an angle is asked
      // for in the same cases in which it is shown as one.
      status = variable.rule == VariableRule::kAngle ? kvedGetRawAngle(nullptr, prompt, number)
                                                     : kvedGetReal(prompt, number);
      value = OdResBuf(RTREAL, number);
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
      status = askTextValue(prompt, text);
      value = OdResBuf(RTSTR, text);
      return status;
    }
  }
}

// Describes the accepted values for the message after a refusal. Special rules go before plain
// limits. An empty result means that there is nothing useful to say, and change() then just names
// the refused value.
static OdString whatItTakes(const SystemVariable& variable) {
  // An upper limit of 1e300 or more counts as none.
  const bool limited = variable.highest < 1e300;
  if (variable.rule == VariableRule::kNotZero) return Text{0, L"any number but zero"};
  if (variable.rule == VariableRule::kLineweight)
    return Text{0, L"-3 to -1 and the lineweights 0, 5, 9, 13, 15, 18, 20, 25, 30 … 211"};
  const wchar_t* orPoint = variable.mayBePoint() ? Text{0, L", or a point for the current one"} : L"";
  if (variable.rule == VariableRule::kColor) return OdString(Text{0, L"a color"}) + orPoint;
  if (variable.rule == VariableRule::kTransparency) return OdString(Text{0, L"ByLayer, ByBlock or 0 to 90"}) + orPoint;
  const auto shown = [&](double limit) {
    return variable.rule == VariableRule::kAngle ? shownAngle(variable, limit) : plainNumber(limit, decimals);
  };
  // Must precede the two tests below: a range from 0 to 1 should name both ends, not merely
  // exclude negative values.
  if (limited) return formatText(Text{0, L"values from %s to %s"}, shown(variable.lowest), shown(variable.highest));
  if (variable.lowest > 0) return Text{0, L"values above zero"};
  if (variable.lowest == 0) return Text{0, L"no negative values"};
  return {};
}

// For a variable that contains the name of an object: the type of that object. Otherwise null.
static const wchar_t* whatItNames(const OdString& variable) {
  // Built once and kept, so it holds the untranslated captions. change() translates them each time
  // it shows one.
  static const std::map<OdString, const wchar_t*> kinds{
      {L"CELTYPE", L"linetype"},     {L"CLAYER", L"layer"},
      {L"TEXTSTYLE", L"text style"}, {L"CMLSTYLE", L"multiline style"},
      {L"CMATERIAL", L"material"},   {L"CTABLESTYLE", L"table style"},
      {L"CANNOSCALE", L"scale"},     {L"CMLEADERSTYLE", L"multileader style"},
      {L"CTAB", L"layout"},          {L"UCSBASE", L"coordinate system"},
      {L"CPLOTSTYLE", L"plot style"}};
  const auto kind = kinds.find(variable);
  return kind == kinds.end() ? nullptr : kind->second;
}

// Arrowheads from an external reference are refused, as the dimensions would change with its file. Drawings that
// already use one keep it.
static bool isArrowOfReference(const SystemVariable& variable, const OdResBuf& value) {
  const DimensionVariable* kept = findDimensionVariable(variable.name);
  // Other variables, including dimension variables that don't name an arrowhead, pass without a
  // look at the drawing.
  if (!kept || kept->kind != DimensionVariable::kArrow) return false;
  const auto block = open<OdDbBlockTableRecord>(OdDmUtil::getArrowId(value.text(), curDatabase()));
  // If no block can be opened for the name, this is false and setVariable() decides about the
  // value.
  return block && belongsToReference(*block);
}

static void change(const SystemVariable& variable) {
  OdResBuf value;
  // First holds the current value for the messages and the prompt; askValue() then overwrites it
  // with each answer.
  getVariable(variable, value);
  if (variable.readOnly)
    return kvutPrintf(Text{0, L"\n%s = %s (read only)"}, variable.name, shownValue(variable, value));
  if (equalNoCase(variable.name, L"CANNOSCALE") && !lmutads::isModelSpace())
    return void(
        refuse(Text{0, L"\nThe scale of a layout is always %s. Enter a viewport to set its scale."}, value.text()));
  // Has to be read before the loop: once setVariable() has changed INSUNITS, the old unit that
  // changeScalesToUnit() needs is gone.
  const auto unit = OdDb::UnitsValue(shortVariable(L"INSUNITS"));
  const OdString prompt = formatText(Text{0, L"\nNew value for %s <%s>: "}, variable.name, shownValue(variable, value));
  // Asks again until a value is accepted or the user presses Enter or cancels. The arrowhead test
  // comes first, so that a refused arrowhead never reaches setVariable(). The prompt can be reused
  // because a refused answer leaves the old value in place.
  while (askValue(variable, prompt, value) == RTNORM &&
         (isArrowOfReference(variable, value) || !setVariable(variable, value))) {
    const OdString taken = whatItTakes(variable);
    if (const wchar_t* kind = whatItNames(variable.name)) {
      kvutPrintf(Text{0, L"\nThe %s %s does not exist in the drawing or cannot be made current."},
                 translatedCaption(kind), shownValue(variable, value));
    } else if (taken.empty()) {
      kvutPrintf(Text{0, L"\n%s cannot be %s."}, variable.name, shownValue(variable, value));
    } else {
      kvutPrintf(Text{0, L"\n%s takes %s."}, variable.name, taken);
    }
    // The messages above are printed directly and not through refuse(), so the refusal is noted
    // separately.
    noteRefusal();
    kvedTerminalLsp();
  }
  if (equalNoCase(variable.name, L"INSUNITS")) changeScalesToUnit(*curDatabase(), unit);
}

static void setvarCommand() {
  const OdString last = lastVariableName();
  // When the variable was already chosen by typing its name as a command, the question for a name
  // is skipped. If that name isn't found, the normal prompt follows.
  if (const SystemVariable* chosen = isVariableChosen() ? findVariable(last) : nullptr) {
    kvedSetLastVar(chosen->name);
    return change(*chosen);
  }
  const OdString prompt = last.empty() ? OdString(Text{0, L"\nVariable name or [?]: "})
                                       : formatText(Text{0, L"\nVariable name or [?] <%s>: "}, last);
  OdString name;
  if (kvedGetString(false, prompt, name) != RTNORM) return;
  if (name == L"?") return listVariables();
  // Enter takes the variable offered in the brackets.
  const SystemVariable* variable = findVariable(name.empty() ? last : name);
  if (!variable) {
    return void(refuse(Text{0, L"\nCannot find variable \"%s\". SETVAR ? lists them."}, name));
  }
  // Stores the name as the table spells it, not as it was typed. This happens before mayStart(),
  // so the variable is offered next time even if it may not be changed now.
  kvedSetLastVar(variable->name);
  if (mayStart(variable->name)) change(*variable);
}

// Being transparent, SETVAR can also run while another command is waiting for input.
void addVariableCommands() {
  addHostCommand(L"SETVAR", setvarCommand, kTransparentCommand | kUsesPickSet | kRedrawCommand);
}
