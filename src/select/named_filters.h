// Storage of the lists made with FILTER: named ones in a file shared by all drawings, the unnamed one with the drawing.
#pragma once
#include <map>

#include "select/filter_items.h"

using NamedFilters = std::map<OdString, FilterList>;
constexpr Text unnamedFilter{2573, L"*Unnamed"};  // key of the unnamed filter

NamedFilters readNamedFilters();
bool writeNamedFilters(const NamedFilters& filters);  // returns false after an error message
