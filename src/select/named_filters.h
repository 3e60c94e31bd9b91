// The lists of conditions that FILTER keeps: those with names in a file for all drawings, the one being made with its
// drawing.
#pragma once
#include <map>

#include "select/filter_items.h"

using NamedFilters = std::map<OdString, FilterList>;
constexpr Text unnamedFilter{2573, L"*Unnamed"};  // its name among them

NamedFilters readNamedFilters();
bool writeNamedFilters(const NamedFilters& filters);  // false after a message
