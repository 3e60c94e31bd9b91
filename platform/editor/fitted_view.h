// Views that show as much as is asked for.
#pragma once
#include <span>

#include "editor/views.h"

// All points, in display coordinates, just fit in, or with a margin: a factor. A single one only comes into the middle.
// In perspective the eye steps back, or comes near, until it sees them.
void fitView(ViewState& view, std::span<const OdGePoint3d> points, double margin = 1);
void fitView(ViewState& view, const OdGeExtents3d& box);  // with a small margin
