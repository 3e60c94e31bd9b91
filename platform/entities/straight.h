// Straight lines: segments, rays and unbounded ones alike.
#pragma once
#include "geometry/plane.h"

// The place nearest to a point as seen along a direction, as the distance from the base. Seen end-on: the nearest one.
double lineParamNearestAlong(const OdGePoint3d& base, const OdGeVector3d& unitDir, const OdGePoint3d& point,
                             const OdGeVector3d& direction);
// Of the planes that hold a line, the one whose normal comes nearest to the wanted one.
OdGePlane planeThrough(const OdGePoint3d& point, const OdGeVector3d& direction, const OdGeVector3d& wantedNormal);
