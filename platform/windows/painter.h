// Renders windows to bitmaps, including caption bar, controls, open lists and menus.
#pragma once
#include "core/wintypes.h"
#include "graphics/pixels.h"

class Window;

Pixels renderWindow(HWND window);
void paintContents(Window& window, Pixels& picture);  // without caption bar and pop-ups
HBITMAP bitmapFromPixels(const Pixels& pixels);
Pixels& windowPixels(HWND window);  // the window's bitmap; the program may draw into it directly
