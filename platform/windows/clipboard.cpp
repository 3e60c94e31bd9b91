#include "windows/clipboard.h"

static OdString copied;

bool setClipboardText(std::wstring_view text) { return copied = text, true; }
OdString clipboardText() { return copied; }
bool clipboardHasText() { return !copied.empty(); }
