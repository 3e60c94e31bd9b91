// Offsets of smooth curves that aren't lines or circles.
#pragma once
#include "geometry/curve3d.h"

// Approximates the offset by cubic splines. Leaves out stretches that run backwards because the curve's radius is
// smaller than the distance. Positive distances are on the side of normal × tangent. False if the curve isn't in a
// plane with this normal.
bool parallelParts(const OdGeCurve3d& curve, double distance, const OdGeVector3d& normal,
                   OdArray<OdGeCurve3dPtr>& parts);
