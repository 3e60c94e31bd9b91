// Clip boundaries drawn as a curve.
#pragma once
#include "geometry/matrix.h"
#include "geometry/point.h"

class OdDbCurve;

// The corners of the curve, with arcs approximated by short lines. Doesn't repeat the first point; empty for curves
// that can't be used.
OdGePoint2dArray outlineAlong(const OdDbCurve& curve, const OdGeMatrix3d& toPicture);
