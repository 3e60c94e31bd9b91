// An area with holes as pieces that are easy to fill: each between two level lines.
#pragma once
#include <vector>

#include "geometry/point.h"

struct Trapezoid {
  double low, high;  // Y
  double lowLeft, lowRight, highLeft, highRight;
};
// By the even-odd rule; loops close by themselves.
std::vector<Trapezoid> trapezoidsOf(const std::vector<OdGePoint2dArray>& loops);
