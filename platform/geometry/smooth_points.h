#pragma once
#include "geometry/point.h"

// Smooths a point list: moves the inner points by no more than the tolerance, so that a curve through them bends as
// little as possible. `chords` are the distances between consecutive points.
OdGePoint3dArray smoothPoints(const OdGePoint3dArray& points, const OdGeDoubleArray& chords, double tolerance);
