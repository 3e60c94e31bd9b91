#include "trim/end_point_index.h"

#include <algorithm>
#include <cmath>

namespace {

double largestOf(const OdGePoint3d& point) {
  return std::max({std::abs(point.x), std::abs(point.y), std::abs(point.z)});
}

int64_t indexOf(double value, int size) { return int64_t(std::floor(std::ldexp(value, -size))); }

}  // namespace

// Size of a grid cell as a power of two. It is several times larger than the tolerance for equal points, which
// increases with the coordinates.
int EndPointIndex::sizeAt(double coordinate) const {
  return std::max(std::ilogb(8 * reach_) + 1, coordinate > 0 ? std::ilogb(coordinate) - 46 : INT_MIN);
}

void EndPointIndex::add(const OdGePoint3d& start, const OdGePoint3d& end) {
  for (const OdGePoint3d& point : {start, end}) {
    const int size = sizeAt(largestOf(point));
    cells_[{size, indexOf(point.x, size), indexOf(point.y, size), indexOf(point.z, size)}].push_back(
        {point, int(isTaken_.size())});
  }
  isTaken_.push_back(false);
}

std::vector<int> EndPointIndex::at(const OdGePoint3d& point) const {
  const OdGeTol same(reach_);
  const double largest = largestOf(point), reach = std::max(reach_, largest * 0x1p-48);
  std::vector<int> pieces;
  for (int size = sizeAt(largest - reach); size <= sizeAt(largest + reach); ++size) {
    const auto low = [&](double value) { return indexOf(value - reach, size); };
    const auto high = [&](double value) { return indexOf(value + reach, size); };
    for (int64_t x = low(point.x); x <= high(point.x); ++x) {
      for (int64_t y = low(point.y); y <= high(point.y); ++y) {
        for (int64_t z = low(point.z); z <= high(point.z); ++z) {
          const auto cell = cells_.find({size, x, y, z});
          if (cell == cells_.end()) continue;
          for (const End& end : cell->second) {
            if (end.point.isEqualTo(point, same)) pieces.push_back(end.piece);
          }
        }
      }
    }
  }
  std::sort(pieces.begin(), pieces.end());
  return pieces;
}

int EndPointIndex::take(const OdGePoint3d& start, const OdGePoint3d& end) {
  int next = -1;
  const auto turnsUntil = [&](int i) { return i > last_ ? i : i + int(isTaken_.size()); };
  for (const OdGePoint3d& point : {start, end}) {
    for (int i : at(point)) {
      if (!isTaken_[size_t(i)] && (next < 0 || turnsUntil(i) < turnsUntil(next))) next = i;
    }
  }
  if (next >= 0) {
    isTaken_[size_t(next)] = true;
    last_ = next;
  }
  return next;
}
