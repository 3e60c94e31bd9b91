// Prompts for dimension variables by name: the user can type TAD or DIMTAD at any prompt of a dimension command and in
// DIMOVERRIDE.
#pragma once
#include <vector>

#include "core/resbuf.h"
#include "core/text.h"

struct DimVarRecord {
  enum Kind {
    kSwitch,
    kInteger,
    kLineweight,
    kColor,
    kFactor,
    kDistance,
    kAffix,
    kText,
    kArrow,
    kTextStyle,
    kSeparator
  };
  const wchar_t* name;
  Kind kind;
};

OdString fullDimVarName(OdString typed);               // "_tad" → "DIMtad"
const DimVarRecord* findDimVar(const OdString& name);  // null for variables that can't be overridden
bool isCurrentDimStyleAnnotative();                    // DIMSCALE is derived from the annotation scale then

class DimVarPrompts {
 public:
  // A value in the form that the system variable accepts.
  struct Answer {
    const DimVarRecord* variable;
    OdResBuf value;
  };
  // Returns RTNORM or RTNONE (Enter: the current value) if there is an answer.
  HostStatus ask(const DimVarRecord& variable);
  const std::vector<Answer>& answers() const { return answers_; }  // one for each variable, latest last
  const Answer* find(const wchar_t* name) const;

  bool refusesNegativeColors = false;  // except those from -256 down; otherwise any negative number means ByLayer

 private:
  HostStatus askColorValue(const DimVarRecord& variable, OdResBuf& value);
  HostStatus askSwitchValue(OdResBuf& value);
  HostStatus askIntValue(const DimVarRecord& variable, OdResBuf& value);
  HostStatus askRealValue(const DimVarRecord& variable, OdResBuf& value);
  HostStatus askText(const DimVarRecord& variable, OdResBuf& value);
  HostStatus askSeparatorValue(OdResBuf& value);
  HostStatus askTextStyleValue(OdResBuf& value);
  HostStatus askArrowBlockValue(OdResBuf& value);

  std::vector<Answer> answers_;
};

// Changes the variable named at a prompt of a dimension command. False if the text isn't the name of one.
bool applyTypedDimVar(const OdString& typed);
