// Text with a look of its own at the end of a rich edit.
#pragma once
#include "windows/controls.h"

enum TextLook : uint8_t { kPlainText = 0, kBoldText = 1, kFaultText = 2 };  // they add up
void AppendRichText(const CRichEditCtrl& edit, std::wstring_view text, int look);
COLORREF faultColor();  // of text that tells of a fault: readable on light and on dark ground
