// The parallel of a smooth curve that no line or circle describes.
#pragma once
#include "geometry/curve3d.h"

// Fitted by cubics, without the stretches that run backwards because the curve bends more sharply than the distance
// allows. Positive distances lie on the side of normal × tangent. False when the curve leaves the plane of the normal.
bool parallelParts(const OdGeCurve3d& curve, double distance, const OdGeVector3d& normal,
                   OdArray<OdGeCurve3dPtr>& parts);
