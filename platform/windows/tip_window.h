// The small window that shows a tip below the mouse.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"

class Window;

HWND showTip(const Window& over, CPoint onScreen, const OdString& text);
