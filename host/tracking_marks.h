// Draws object snap tracking: the acquired points and the tracking lines that the cursor follows.
#pragma once
#include "core/wintypes.h"

struct Pixels;

void drawTracking(Pixels& screen, CPoint mouse, bool isSnapped);
