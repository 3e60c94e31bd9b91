// Names and numbers of values that the header of DXF files tells in its own way.
#pragma once
#include <string_view>

// The drawing's own name for such a value, mostly the same.
std::wstring_view variableOfHeader(std::wstring_view name);
// How files tell the current plot style, CPLOTSTYLE.
enum { kPlotStyleOfLayer, kPlotStyleOfBlock, kNormalPlotStyle, kNamedPlotStyle };
constexpr const wchar_t* usualPlotStyles[] = {L"ByLayer", L"ByBlock", L"Normal"};  // the others have names of their own
int plotStyleKind(std::wstring_view name);

// In the header of older versions: here it tells for sure how to read the letters, until something has converted them.
inline OdString remarkOn(const OdString& codePage) { return codePage + L" §"; }
