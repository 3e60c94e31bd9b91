// Between curves of the plane and those of space that lie in the XY plane.
#pragma once
#include "geometry/curve2d.h"
#include "geometry/curve3d.h"

// Null for composite curves and polylines: ask for their pieces. The height is left out.
OdGeCurve2dPtr flatCurve(const OdGeCurve3d& curve);
OdGeCurve3dPtr curveInSpace(const OdGeCurve2d& curve);  // z = 0
OdGeCurve3dPtr curveInSpace(const OdGeCurve2d& curve, const OdGePlane& plane);
