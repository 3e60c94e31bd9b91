// Where on a curve something passes zero: feet of perpendiculars, tangents, nearest places.
#pragma once
#include <functional>

#include "geometry/curve3d.h"

// In ascending order, the ends included when the function is zero there.
OdGeDoubleArray zerosAlong(const OdGeCurve3d& curve, const OdGeInterval& within,
                           const std::function<double(double)>& function);

// The place nearest to a point as seen along a direction: how a pick in a view finds it. Among equally near ones the
// lowest parameter. A zero direction gives the plainly nearest place.
double paramNearestAlong(const OdGeCurve3d& curve, const OdGeInterval& within, const OdGePoint3d& point,
                         const OdGeVector3d& direction);
