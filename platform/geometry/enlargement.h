// Scale factors of matrices that may scale unevenly. For uniform scaling use OdGeMatrix3d::scale().
#pragma once
#include <algorithm>
#include <cmath>

#include "geometry/matrix.h"

// Beyond these limits, areas and products of lengths overflow or vanish.
inline bool isUsableScale(double factor) { return std::abs(factor) > 1e-50 && std::abs(factor) < 1e50; }

// The scale factor of the axis that is enlarged most.
inline double greatestScale(const OdGeMatrix3d& matrix) {
  return std::max({matrix.column(0).length(), matrix.column(1).length(), matrix.column(2).length()});
}
