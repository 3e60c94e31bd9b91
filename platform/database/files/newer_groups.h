// Which groups came with which version of the format.
#pragma once
#include <span>
#include <string_view>

#include "database/filer.h"

struct NewerGroups {
  std::wstring_view subclass;
  OdDb::DwgVersion since;
  std::initializer_list<int> groups;  // negative: the second one of that number
};
std::span<const NewerGroups> newerGroups();
