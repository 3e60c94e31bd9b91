#pragma once
#include "geometry/nurbs.h"

// Initial parameters for sampling a curve: quarters of the range, so that a wave can't be missed, and the joints of a
// spline, since a long line may take only a tiny part of the parameter range.
inline OdGeDoubleArray startsOfSampling(double low, double high, const OdGeNurbsData* spline) {
  OdGeDoubleArray starts;
  for (int i = 0; i < 4; ++i) starts.append(low + (high - low) * i / 4);
  starts.append(high);
  if (!spline || !(low < high)) return starts;
  for (const double knot : spline->knots.distinct())
    if (knot > low && knot < high && spline->knots.multiplicityAt(knot) >= spline->degree) starts.append(knot);
  std::sort(starts.begin(), starts.end());
  starts.erase(std::unique(starts.begin(), starts.end()), starts.end());
  return starts;
}
