// Dimension of the space that a set of points spans.
#pragma once
#include "geometry/plane.h"

enum class Span { point, line, plane, space };
// Also returns the plane of the points. For collinear points it is one of the planes through their line; for a single
// point its normal is zero.
Span spanOf(const OdGePoint3dArray& points, OdGePlane& plane, const OdGeTol& tol);
// Reverses the normal if it points down, since a set of points doesn't define an orientation.
void turnUp(OdGePlane& plane);
