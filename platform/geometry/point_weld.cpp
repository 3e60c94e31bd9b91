#include "geometry/point_weld.h"

#include <bit>
#include <cstdint>
#include <numeric>

std::vector<OdGePoint2d> weld(std::vector<WeldPoint>& points, double distance, InterruptPoll& poll,
                              const std::vector<std::pair<int, int>>& same) {
  std::vector<int> leader(points.size()), nextInCell(points.size(), -1), nextAround = nextInCell;
  std::iota(leader.begin(), leader.end(), 0);
  auto find = [&](int i) {
    while (leader[i] != i) i = leader[i] = leader[leader[i]];
    return i;
  };
  auto join = [&](int a, int b) { leader[std::max(find(a), find(b))] = std::min(find(a), find(b)); };
  for (auto [a, b] : same) join(a, b);

  // Spatial hash: the last point in each cell, linked to the others of the cell that are more than half the distance
  // from all before them. All other points are welded to one of these, which keeps the lists short where thousands of
  // points coincide. Cells may share a slot, so always check distances.
  const int digits = std::bit_width(points.size()) + 1;
  std::vector<int> lastInCell(size_t(1) << digits, -1);
  const double size = 8 * distance;
  auto cellOf = [&](double x, double y) {
    const uint64_t column = int64_t(std::floor(x / size)), row = int64_t(std::floor(y / size));
    return size_t((column * 0x9E3779B97F4A7C15u + row) * 0xD6E8FEB86659FD93u >> (64 - digits));
  };
  for (int i = 0; i < int(points.size()); ++i) {
    if (i % 256 == 0) poll();
    const OdGePoint2d p = points[i].point;
    const auto isWithin = [&](int k, double reach) { return (points[k].point - p).lengthSqrd() <= reach * reach; };
    const size_t own = cellOf(p.x, p.y);
    int middle = -1;  // the listed point to weld this one with
    size_t seen[4];
    int count = 0;
    for (double dx : {-distance, distance}) {
      for (double dy : {-distance, distance}) {
        size_t cell = cellOf(p.x + dx, p.y + dy);
        if (std::find(seen, seen + count, cell) != seen + count) continue;
        seen[count++] = cell;
        for (int k = lastInCell[cell]; k >= 0; k = nextInCell[k]) {
          if (!isWithin(k, 1.5 * distance)) continue;
          if (cell == own && isWithin(k, distance / 2)) middle = k;
          int near = find(i) == find(k) ? -1 : k;
          while (near >= 0 && !isWithin(near, distance)) near = nextAround[near];
          if (near >= 0) join(i, near);
        }
      }
    }
    int& before = middle < 0 ? lastInCell[own] : nextAround[middle];
    (middle < 0 ? nextInCell : nextAround)[i] = before;
    before = i;
  }

  auto better = [](const WeldPoint& a, const WeldPoint& b) {
    if (a.fixed != b.fixed) return a.fixed;
    return a.point.x != b.point.x ? a.point.x < b.point.x : a.point.y < b.point.y;
  };
  std::vector<int> best;
  for (int i = 0; i < int(points.size()); ++i) {
    int first = find(i);
    if (first == i) {
      points[i].group = int(best.size());
      best.push_back(i);
    }
    int& kept = best[points[i].group = points[first].group];
    if (better(points[i], points[kept])) kept = i;
  }
  std::vector<OdGePoint2d> positions;
  positions.reserve(best.size());
  for (int i : best) positions.push_back(points[i].point);
  return positions;
}
