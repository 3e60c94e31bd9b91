// Temporary markers of constant size on the screen. The next redraw removes them.
#pragma once
#include "geometry/point.h"

// All in UCS.
void drawVertexCrossMarker(const OdGePoint3d& point);
void drawDirectionArrowMarker(const OdGePoint3d& point, const OdGeVector3d& direction);
