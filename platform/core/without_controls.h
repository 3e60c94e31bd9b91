// Removes control characters from untrusted text, so that it can't control a terminal, a spreadsheet or another
// program.
#pragma once
#include "core/text.h"

// Characters that are invisible.
constexpr std::wstring_view blanks =
    L" \t\n\u00A0\u00AD\u115F\u1160\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200A\u200B\u200C"
    L"\u200D\u202F\u205F\u2060\u2800\u3000\u3164\uFEFF\uFFA0";
OdString withoutControls(std::wstring_view text);  // replaces them with U+FFFD; line ends and tabs stay
