#include "database/files/dxf_header.h"

std::wstring_view variableOfHeader(std::wstring_view name) {
  return name == L"OBSCOLOR" ? L"OBSCUREDCOLOR" : name == L"OBSLTYPE" ? L"OBSCUREDLTYPE" : name;
}

int plotStyleKind(std::wstring_view name) {
  const auto isIt = [&](std::wstring_view one) { return equalNoCase(one, name); };
  return int(std::ranges::find_if(usualPlotStyles, isIt) - usualPlotStyles);
}
