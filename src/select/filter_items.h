// Conditions available in FILTER, and their conversion to text and to selection filters.
#pragma once
#include <span>

#include "core/resbuf.h"
#include "core/translation.h"

// A condition, both as displayed text and as data for the selection filter.
struct STRUCT_ELEMENT {
  OdString strText;
  int nCode = 0;  // DXF group code; -4 for operators that group conditions
  OdString strValue;
  double dValue = 0;
  OdGePoint3d ptValue;
  int nValue = 0;         // colour index
  OdString strOperator;   // "=", or "=,>,*," for a point
  int nOperatorCode = 0;  // -4 if there is an operator
};
using FilterList = std::vector<STRUCT_ELEMENT>;

struct FilterItem {
  enum Kind { kObjectType, kGrouping, kPoint, kNormal, kDistance, kAngle, kColor, kTextValue, kNamedObject };
  const wchar_t* key;
  Text name;
  int code;
  Kind kind;
  const wchar_t* value = nullptr;  // for object types and grouping operators
  bool takesPatterns() const { return kind >= kTextValue && code != 347 && code != 440; }
};
std::span<const FilterItem> filterItems();
const FilterItem* findFilterItem(std::wstring_view key);    // null if there is none
const FilterItem* filterItemNamed(std::wstring_view name);  // by its displayed name
const FilterItem* filterItemOf(const STRUCT_ELEMENT& line);

OdString colorIndexName(int index);
OdString formatFilterReal(double value);  // six decimals
void setFilterText(STRUCT_ELEMENT& line, const FilterItem& item);
// Adds a condition for the object type that a property implies ("Arc Center": arcs), unless the filter has it already.
void addImpliedTypeLine(const FilterItem& item, const FilterList& filter, FilterList& lines);
bool hasFilterType(const FilterList& filter, std::wstring_view type);

// Prompts for an object and creates conditions from its properties. Returns RTNORM, RTCAN, or RTERROR if nothing was
// picked.
HostStatus addSelectedObjectLines(FilterList& lines);

// Converts the conditions to a filter for kvedSSGet. Returns false if a material doesn't exist; its condition is
// omitted then.
bool filterListToResbuf(const FilterList& list, OdResBufList& filter);
std::vector<OdString> listMaterialNames();
