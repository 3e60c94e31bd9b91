// Appends formatted text to a rich edit.
#pragma once
#include "windows/controls.h"

enum TextLook : uint8_t { kPlainText = 0, kBoldText = 1, kFaultText = 2 };  // bit flags
void AppendRichText(const CRichEditCtrl& edit, std::wstring_view text, int look);
COLORREF faultColor();  // colour for error messages, readable on light and dark backgrounds
