// Hyperlinks of objects under the mouse, while no command runs: a symbol, a tool tip and a context menu.
#pragma once
#include "core/wintypes.h"

class CWnd;
struct Pixels;

void drawLink(Pixels& screen, CPoint mouse);
bool offerLink(CWnd& owner, CPoint onScreen);  // false if there is no link
