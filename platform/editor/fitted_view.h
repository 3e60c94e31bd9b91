// Zooms a view to fit given points.
#pragma once
#include <span>

#include "editor/views.h"

// Centres the view on the points (in DCS) and scales it to fit them, with an optional margin factor. A single point is
// only centred. In perspective views the camera moves instead.
void fitView(ViewState& view, std::span<const OdGePoint3d> points, double margin = 1);
void fitView(ViewState& view, const OdGeExtents3d& box);  // with a small margin
