// Over the drawing: the points that the mouse has marked, and the ways that it follows from there.
#pragma once
#include "core/wintypes.h"

struct Pixels;

void drawTracking(Pixels& screen, CPoint mouse, bool isSnapped);
