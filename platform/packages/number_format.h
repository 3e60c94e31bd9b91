// Formats numbers like spreadsheet programs: "#,##0.00 €", "yyyy-mm-dd", "0%", "[Red]-0.0;@".
#pragma once
#include "core/text.h"

// Dates count days from 1900, or from 1904 with `from1904`.
OdString shownNumber(double value, std::wstring_view format, bool from1904 = false);
// Rounds decimal ties away from zero, despite their binary representation.
double roundedTo(double value, double decimals);
OdString shownText(const OdString& text, std::wstring_view format);  // uses the section for texts, "@"
const wchar_t* builtInNumberFormat(int number);                      // 0…49; "General" for other numbers
