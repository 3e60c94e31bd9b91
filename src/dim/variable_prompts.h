// Dimension variables asked by name: TAD or DIMTAD typed at any prompt of a dimension command, or at DIMOVERRIDE.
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
const DimVarRecord* findDimVar(const OdString& name);  // null for those that can't be overridden
bool isCurrentDimStyleAnnotative();                    // DIMSCALE comes from the annotation scale then

class DimVarPrompts {
 public:
  // A value as the system variable of that name takes it.
  struct Answer {
    const DimVarRecord* variable;
    OdResBuf value;
  };
  // RTNORM or RTNONE (Enter: the current value) with an answer; otherwise nothing was answered.
  HostStatus ask(const DimVarRecord& variable);
  const std::vector<Answer>& answers() const { return answers_; }  // one for each variable, the latest last
  const Answer* find(const wchar_t* name) const;

  bool refusesNegativeColors = false;  // but for those from -256 downwards; otherwise all of them mean the layer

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

// A variable named at the prompt of a dimension command gets a new value. False when the text names none.
bool applyTypedDimVar(const OdString& typed);
