// Header variables that DXF files name or encode differently.
#pragma once
#include <string_view>

// Name of a DXF header variable in this program; mostly the same.
std::wstring_view variableOfHeader(std::wstring_view name);
// How DXF files encode the current plot style, CPLOTSTYLE.
enum { kPlotStyleOfLayer, kPlotStyleOfBlock, kNormalPlotStyle, kNamedPlotStyle };
// Other kinds have names of their own.
constexpr const wchar_t* usualPlotStyles[] = {L"ByLayer", L"ByBlock", L"Normal"};
int plotStyleKind(std::wstring_view name);

// Marks the code page in the headers of older versions: with the mark it is certainly that of the text, as long as no
// program has converted the file.
inline OdString remarkOn(const OdString& codePage) { return codePage + L" §"; }
