// Text of static controls. With SS_NOPREFIX, "&" is an ordinary character: for names, paths and other data, in message
// boxes, and for texts that are set at run time.
#pragma once
#include "windows/constants.h"
#include "windows/font.h"

inline constexpr DWORD SS_NOPREFIX = 0x80;

inline OdString shownText(std::wstring_view text, DWORD staticStyle) {
  return staticStyle & SS_NOPREFIX ? OdString(text) : withoutMnemonic(text);
}
