#include "geometry/point_weld.h"

#include <cstdint>
#include <numeric>
#include <unordered_map>

std::vector<OdGePoint2d> weld(std::vector<WeldPoint>& points, double distance, InterruptPoll& poll,
                              const std::vector<std::pair<int, int>>& same) {
  std::vector<int> leader(points.size()), nextInCell(points.size(), -1);
  std::iota(leader.begin(), leader.end(), 0);
  auto find = [&](int i) {
    while (leader[i] != i) i = leader[i] = leader[leader[i]];
    return i;
  };
  auto join = [&](int a, int b) { leader[std::max(find(a), find(b))] = std::min(find(a), find(b)); };
  for (auto [a, b] : same) join(a, b);

  const double size = 8 * distance;
  auto cellOf = [&](double x, double y) {
    return uint64_t(int64_t(std::floor(x / size))) * 0x9E3779B97F4A7C15u + uint64_t(int64_t(std::floor(y / size)));
  };
  std::unordered_map<uint64_t, int> cells;  // the last point in each
  cells.reserve(points.size());
  for (int i = 0; i < int(points.size()); ++i) {
    if (i % 256 == 0) poll();
    OdGePoint2d p = points[i].point;
    uint64_t seen[4];
    int count = 0;
    for (double dx : {-distance, distance}) {
      for (double dy : {-distance, distance}) {
        uint64_t cell = cellOf(p.x + dx, p.y + dy);
        if (std::find(seen, seen + count, cell) != seen + count) continue;
        seen[count++] = cell;
        auto at = cells.find(cell);
        for (int k = at == cells.end() ? -1 : at->second; k >= 0; k = nextInCell[k]) {
          if ((points[k].point - p).lengthSqrd() <= distance * distance) join(i, k);
        }
      }
    }
    // A point that stands exactly where its leader does adds nothing to the cell.
    if (int first = find(i); first != i && points[first].point.x == p.x && points[first].point.y == p.y) continue;
    int& last = cells.try_emplace(cellOf(p.x, p.y), -1).first->second;
    nextInCell[i] = last, last = i;
  }

  auto better = [](const WeldPoint& a, const WeldPoint& b) {
    if (a.fixed != b.fixed) return a.fixed;
    return a.point.x != b.point.x ? a.point.x < b.point.x : a.point.y < b.point.y;
  };
  std::vector<int> best;
  for (int i = 0; i < int(points.size()); ++i) {
    int first = find(i);
    if (first == i) points[i].group = int(best.size()), best.push_back(i);
    int& kept = best[points[i].group = points[first].group];
    if (better(points[i], points[kept])) kept = i;
  }
  std::vector<OdGePoint2d> positions;
  positions.reserve(best.size());
  for (int i : best) positions.push_back(points[i].point);
  return positions;
}
