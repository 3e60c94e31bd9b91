// Which groups were introduced by which version of DXF.
#pragma once
#include <span>
#include <string_view>

#include "database/filer.h"

struct NewerGroups {
  std::wstring_view subclass;
  OdDb::DwgVersion since;
  std::initializer_list<int> groups;  // a negative number means only the second occurrence
  OdDb::DwgVersion inDwg = since;     // .dwg files may have them earlier
};
std::span<const NewerGroups> newerGroups();
