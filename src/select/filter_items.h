// What FILTER can ask of objects: an item for each condition, and the lines that are made of them.
#pragma once
#include <span>

#include "core/resbuf.h"
#include "core/translation.h"

// One condition, as it shows and as selections understand it.
struct STRUCT_ELEMENT {
  OdString strText;
  int nCode = 0;  // the data group; -4 for the signs that group conditions
  OdString strValue;
  double dValue = 0;
  OdGePoint3d ptValue;
  int nValue = 0;         // of a colour
  OdString strOperator;   // "=", of a point "=,>,*,"
  int nOperatorCode = 0;  // -4 when there is an operator
};
using FilterList = std::vector<STRUCT_ELEMENT>;

struct FilterItem {
  enum Kind { kObjectType, kGrouping, kPoint, kNormal, kDistance, kAngle, kColor, kTextValue, kNamedObject };
  const wchar_t* key;
  Text name;
  int code;
  Kind kind;
  const wchar_t* value = nullptr;  // of object types and grouping signs
  bool takesPatterns() const { return kind >= kTextValue && code != 347 && code != 440; }
};
std::span<const FilterItem> filterItems();
const FilterItem* findFilterItem(std::wstring_view key);    // null: none
const FilterItem* filterItemNamed(std::wstring_view name);  // as it shows
const FilterItem* filterItemOf(const STRUCT_ELEMENT& line);

OdString colorIndexName(int index);
OdString formatFilterReal(double value);  // six decimals
void setFilterText(STRUCT_ELEMENT& line, const FilterItem& item);
// The kind of object that a property belongs to ("Arc Center": arcs), unless the filter names it already.
void addImpliedTypeLine(const FilterItem& item, const FilterList& filter, FilterList& lines);
bool hasFilterType(const FilterList& filter, std::wstring_view type);

// Asks for an object and makes lines of its properties. RTNORM, RTCAN, or RTERROR when nothing was picked.
HostStatus addSelectedObjectLines(FilterList& lines);

// As kvedSSGet takes it. False: a material is missing, and its line with it.
bool filterListToResbuf(const FilterList& list, OdResBufList& filter);
std::vector<OdString> listMaterialNames();
