// The axes about which a body turns evenly, with the moments about them.
#pragma once
#include "geometry/point.h"

struct PrincipalAxes {
  // The tensor of inertia about the centroid; what lies below its diagonal is not read. Two dimensions leave Z out, and
  // their smaller moment comes first. The first direction never points to negative X.
  PrincipalAxes(const std::array<std::array<double, 3>, 3>& tensor, int dimensions);

  double moments[3] = {};
  OdGeVector3d directions[3];
};
