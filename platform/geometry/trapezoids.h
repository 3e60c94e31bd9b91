// Decomposes an area with holes into trapezoids with horizontal parallel sides, which are easy to fill.
#pragma once
#include <vector>

#include "geometry/point.h"

struct Trapezoid {
  double low, high;  // Y coordinates
  double lowLeft, lowRight, highLeft, highRight;
};
// Even-odd rule; loops are closed implicitly.
std::vector<Trapezoid> trapezoidsOf(const std::vector<OdGePoint2dArray>& loops);
