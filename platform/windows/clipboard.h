// The text that was copied last. It stays inside the program.
#pragma once
#include "core/text.h"

bool setClipboardText(std::wstring_view text);
OdString clipboardText();
bool clipboardHasText();
