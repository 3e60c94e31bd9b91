// The hyperlink of the object under the mouse, while no command runs: a sign, a tip, and a menu under the right button.
#pragma once
#include "core/wintypes.h"

class CWnd;
struct Pixels;

void drawLink(Pixels& screen, CPoint mouse);
bool offerLink(CWnd& owner, CPoint onScreen);  // false: there is none
