#pragma once
#include "geometry/point.h"

// Moves the points between the ends by no more than the tolerance, so that a curve through them bends as little as that
// allows. The chords are the lengths between the points.
OdGePoint3dArray fairPoints(const OdGePoint3dArray& points, const OdGeDoubleArray& chords, double tolerance);
