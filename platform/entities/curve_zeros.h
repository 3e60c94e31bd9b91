// Finds roots of functions along a curve: perpendicular feet, tangent points and nearest points.
#pragma once
#include <functional>

#include "geometry/curve3d.h"

// Parameters of all roots in ascending order, including the ends if the function is zero there.
OdGeDoubleArray zerosAlong(const OdGeCurve3d& curve, const OdGeInterval& within,
                           const std::function<double(double)>& function);

// The parameter of the point that appears nearest to `point` when seen along `direction`, as for a pick in a view. The
// lowest parameter wins a tie. A zero direction means the nearest point in space.
double paramNearestAlong(const OdGeCurve3d& curve, const OdGeInterval& within, const OdGePoint3d& point,
                         const OdGeVector3d& direction);
