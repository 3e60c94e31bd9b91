// Converts between curves in the plane and curves in space.
#pragma once
#include "geometry/curve2d.h"
#include "geometry/curve3d.h"

// Projects onto the XY plane. Null for composite curves and polylines: convert their pieces instead.
OdGeCurve2dPtr flatCurve(const OdGeCurve3d& curve);
OdGeCurve3dPtr curveInSpace(const OdGeCurve2d& curve);  // z = 0
OdGeCurve3dPtr curveInSpace(const OdGeCurve2d& curve, const OdGePlane& plane);
