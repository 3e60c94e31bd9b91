// The values of a drawing that stand in the header of DXF files, in their order.
#pragma once
#include <span>
#include <string_view>

#include "database/filer.h"

struct DxfHeaderRow {
  std::wstring_view name;
  int group;
  OdDb::DwgVersion since, last;
};
std::span<const DxfHeaderRow> dxfHeaderRows();
