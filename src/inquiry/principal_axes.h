// Principal axes and moments of inertia.
#pragma once
#include "geometry/point.h"

struct PrincipalAxes {
  // `tensor` is the inertia tensor about the centroid; only its upper triangle is read. With two dimensions, z is
  // ignored and the smaller moment comes first. The x of the first direction is never negative.
  PrincipalAxes(const std::array<std::array<double, 3>, 3>& tensor, int dimensions);

  double moments[3] = {};
  OdGeVector3d directions[3];
};
