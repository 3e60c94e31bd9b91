/*
 * Translates DIMUNIT and DIMFIT to their newer pairs of variables and back, by position in a table
 * for the units and by arithmetic for the fit. Old values outside their range are clamped.
 */
#include "database/styles/old_dimension_values.h"

#include <algorithm>

static constexpr DimensionUnit units[] = {{1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}, {4, 2}, {5, 2}, {6, 0}};

int dimunitOf(DimensionUnit unit) {
  const bool isBesides = unit.fraction == 2 && (unit.format == 4 || unit.format == 5);  // unstacked fraction like 1/2
  const auto* found = std::ranges::find_if(
      units, [&](const DimensionUnit& one) { return one.format == unit.format && (one.fraction == 2) == isBesides; });
  // DIMUNIT is the position counted from 1: {4, 2} has index 5 and gives 6. Unknown formats give
  // 2.
  return found == std::end(units) ? 2 : int(found - units) + 1;
}
DimensionUnit unitOfDimunit(int dimunit) { return units[std::clamp(dimunit, 1, int(std::size(units))) - 1]; }

// DIMFIT 4 and 5 mean that the text moves, with and without a leader.
int dimfitOf(DimensionFit fit) { return fit.movement ? 3 + fit.movement : fit.fit; }
// 5 becomes {3, 2}, which dimfitOf() turns back into 5; 2 becomes {2, 0}.
DimensionFit fitOfDimfit(int dimfit) { return {std::clamp(dimfit, 0, 3), std::clamp(dimfit - 3, 0, 2)}; }
