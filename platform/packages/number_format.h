// How spreadsheet programs show a number: "#,##0.00 €", "yyyy-mm-dd", "0%", "[Red]-0.0;@".
#pragma once
#include "core/text.h"

// Dates count days from 1900, or from 1904.
OdString shownNumber(double value, std::wstring_view format, bool from1904 = false);
double roundedTo(double value, double decimals);  // halves as they are written, not as they are stored
OdString shownText(const OdString& text, std::wstring_view format);  // the section for texts: "@"
const wchar_t* builtInNumberFormat(int number);                      // 0…49; "General" for the others
