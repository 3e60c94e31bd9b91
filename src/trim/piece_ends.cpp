#include "trim/piece_ends.h"

#include <algorithm>
#include <cmath>

PieceEnds::Cell PieceEnds::cellOf(const OdGePoint3d& point) const {
  const auto index = [&](double value) { return int64_t(std::floor(std::clamp(value / (8 * reach_), -9e18, 9e18))); };
  return {index(point.x), index(point.y), index(point.z)};
}

void PieceEnds::add(const OdGePoint3d& start, const OdGePoint3d& end) {
  for (const OdGePoint3d& point : {start, end}) cells_[cellOf(point)].push_back({point, count_});
  ++count_;
}

std::vector<int> PieceEnds::at(const OdGePoint3d& point) const {
  const OdGeTol same(reach_);
  const OdGeVector3d reach(reach_, reach_, reach_);
  const Cell low = cellOf(point - reach), high = cellOf(point + reach);
  std::vector<int> pieces;
  for (int64_t x = low[0]; x <= high[0]; ++x) {
    for (int64_t y = low[1]; y <= high[1]; ++y) {
      for (int64_t z = low[2]; z <= high[2]; ++z) {
        const auto cell = cells_.find({x, y, z});
        if (cell == cells_.end()) continue;
        for (const End& end : cell->second) {
          if (end.point.isEqualTo(point, same)) pieces.push_back(end.piece);
        }
      }
    }
  }
  std::sort(pieces.begin(), pieces.end());
  return pieces;
}
