// What the commands that stretch a mesh between curves share.
#pragma once
#include "core/result.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbCurve;

// Rows of equally many points become a mesh in the current space: a grid, or smooth faces where MESHTYPE asks for them.
// A row of a single point is a tip. A ring goes on from the last row to the first. RTERROR when nothing comes of it.
HostStatus addSurfaceMesh(const std::vector<OdGePoint3dArray>& rows, bool rowsAreClosed, bool isRing = false);

// A grid with more vertices than a drawing can use. Says so.
bool refuseHugeMesh(double vertices);

// Equal pieces along the curve, from its start; without the end of a closed one.
OdGePoint3dArray divided(const OdDbCurve& curve, int pieces, double from = 0);
