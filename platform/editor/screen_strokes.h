#pragma once
#include "geometry/point.h"

// A temporary vector beside a point of the world that keeps its size on the screen at every zoom. Its ends lie in the
// plane of the screen, in parts of the height of the view. It goes with the next redraw.
void drawScreenStroke(const OdGePoint3d& wcs, const OdGeVector2d& from, const OdGeVector2d& to);

// Another number whenever temporary vectors have come or gone, these or those of kvedGrDraw.
unsigned changesOfTemporaryVectors();
