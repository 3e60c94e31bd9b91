// Geometry shared by lines, rays and construction lines.
#pragma once
#include "geometry/plane.h"

// Distance from the base point of the position that appears nearest to `point` when seen along `direction`. If the line
// is seen end-on, the nearest in space.
double lineParamNearestAlong(const OdGePoint3d& base, const OdGeVector3d& unitDir, const OdGePoint3d& point,
                             const OdGeVector3d& direction);
// The plane that contains the line and whose normal is closest to wantedNormal.
OdGePlane planeThrough(const OdGePoint3d& point, const OdGeVector3d& direction, const OdGeVector3d& wantedNormal);
