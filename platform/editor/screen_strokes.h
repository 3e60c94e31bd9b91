// Temporary vectors whose size doesn't depend on the zoom.
#pragma once
#include "geometry/point.h"

// Draws a temporary vector near a WCS point with a constant size on the screen, independent of the zoom. `from` and
// `to` are offsets in the plane of the screen, as fractions of the view height. The next redraw removes it.
void drawScreenStroke(const OdGePoint3d& wcs, const OdGeVector2d& from, const OdGeVector2d& to);

// Changes whenever temporary vectors are added or removed, including those of kvedGrDraw.
unsigned changesOfTemporaryVectors();
