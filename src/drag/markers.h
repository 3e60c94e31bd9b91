// Temporary marks on the screen, the same size at every zoom. They go with the next redraw.
#pragma once
#include "geometry/point.h"

// UCS.
void drawVertexCrossMarker(const OdGePoint3d& point);
void drawDirectionArrowMarker(const OdGePoint3d& point, const OdGeVector3d& direction);
