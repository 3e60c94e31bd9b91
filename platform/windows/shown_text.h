// Text controls that show data: names and paths, where "&" marks no letter. Those of message boxes do, and those whose
// text the dialog fills in while it runs.
#pragma once
#include "windows/constants.h"
#include "windows/font.h"

inline constexpr DWORD SS_NOPREFIX = 0x80;

inline OdString shownText(std::wstring_view text, DWORD staticStyle) {
  return staticStyle & SS_NOPREFIX ? OdString(text) : withoutMnemonic(text);
}
