// The values of a drawing that stand in the header of DXF files, in their order.
#pragma once
#include <span>
#include <string_view>

#include "database/filer.h"

struct DxfHeaderRow {
  std::wstring_view name;
  int group;
  OdDb::DwgVersion since, last;
  bool isHeldBy(OdDb::DwgVersion version) const { return since <= version && version <= last; }
};
std::span<const DxfHeaderRow> dxfHeaderRows();
// The drawing's own name for such a value, mostly the same.
std::wstring_view variableOfHeader(std::wstring_view name);
// How files tell the current plot style, CPLOTSTYLE.
enum { kPlotStyleOfLayer, kPlotStyleOfBlock, kNormalPlotStyle, kNamedPlotStyle };
constexpr const wchar_t* usualPlotStyles[] = {L"ByLayer", L"ByBlock", L"Normal"};  // the others have names of their own
int plotStyleKind(std::wstring_view name);
