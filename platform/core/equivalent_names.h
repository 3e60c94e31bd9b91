// Compares names that look alike or that other systems treat as equal: "EG.dwg" and "EG.DWG", or "ü" as one character
// and as "u" with a combining diaeresis.
#pragma once

#include "core/text.h"

OdString composed(const OdString& name);  // Unicode NFC: one character per letter, as most programs write them
// Normalises a text so that texts that look the same are equal: "Notes" must not appear twice in a list. Invisible
// characters are removed, or made visible if `writesUnseen` is set.
OdString visibleForm(const OdString& text, bool writesUnseen = false);
OdString visibleName(std::wstring_view name);              // as it appears in a list, without blanks at the ends
bool looksLike(std::wstring_view a, std::wstring_view b);  // ignores case
