// Edges of regions and solids, drawn as what they are.
#pragma once
#include "geometry/curve2d.h"
#include "geometry/curve3d.h"

class OdGiWorldDraw;
void drawEdge(const OdGeCurve3d& edge, OdGiWorldDraw* draw);

// A curve of a plane in space.
OdGeCurve3dPtr curveOnPlane(const OdGeCurve2d& curve, const OdGePlane& plane);
