// What a set of points spans.
#pragma once
#include "geometry/plane.h"

enum class Span { point, line, plane, space };
// For a line the plane is one of those that hold it; for a point its normal is zero.
Span spanOf(const OdGePoint3dArray& points, OdGePlane& plane, const OdGeTol& tol);
// Points have no side that they face: it is always the upper one.
void turnUp(OdGePlane& plane);
