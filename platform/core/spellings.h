// Names that are one for other systems: "EG.dwg" and "EG.DWG", or "ü" as one letter and as "u" with two dots.
#pragma once

#include "core/text.h"

OdString composed(const OdString& name);  // with such letters as one, as most programs write them
// What looks the same is the same: "Notes" would stand twice in a list. Signs that nobody sees are written out, or left
// out where texts are only compared.
OdString asSeen(const OdString& text, bool writesUnseen = false);
OdString seenOf(std::wstring_view name);                   // in a list: no blanks around it either
bool looksLike(std::wstring_view a, std::wstring_view b);  // in any case

// As it was at the first question in this round: drawings name thousands of fonts.
bool isInFolder(const OdString& folder, const OdString& name);
