// How much matrices enlarge. OdGeMatrix3d::scale() is for those that enlarge all directions alike.
#pragma once
#include <algorithm>
#include <cmath>

#include "geometry/matrix.h"

// Beyond these sizes areas, and what is worked out with them, are no numbers any more.
inline bool isUsableScale(double factor) { return std::abs(factor) > 1e-50 && std::abs(factor) < 1e50; }

// Along the axis that grows most.
inline double greatestScale(const OdGeMatrix3d& matrix) {
  return std::max({matrix.column(0).length(), matrix.column(1).length(), matrix.column(2).length()});
}
