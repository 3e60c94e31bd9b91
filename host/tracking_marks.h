// Over the drawing: the points that the mouse has marked, and the ways that it follows from there.
#pragma once
#include "core/wintypes.h"

class CDC;

void drawTracking(CDC& dc, CPoint mouse, bool isSnapped);
