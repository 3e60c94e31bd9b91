// Curves of space that lie in the XY plane, as curves of the plane.
#pragma once
#include "geometry/curve2d.h"
#include "geometry/curve3d.h"

// Null for composite curves and polylines: ask for their pieces. The height is left out.
OdGeCurve2dPtr flatCurve(const OdGeCurve3d& curve);
