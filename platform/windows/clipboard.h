// Text clipboard: that of the desktop, or one inside the program when there is no screen.
#pragma once
#include "core/text.h"

bool setClipboardText(std::wstring_view text);
OdString clipboardText();
OdString pastedText();  // for edits and the command line: line breaks become \n, invisible characters are removed
bool clipboardHasText();
