#include "geometry/polygon.h"

#include <algorithm>
#include <utility>

template <class Points>
static bool holds(const Points& polygon, OdGePoint2d p) {
  bool inside = false;
  for (size_t i = 0, j = polygon.size() - 1; i < polygon.size(); j = i++) {
    auto a = polygon[i], b = polygon[j];
    if ((a.y <= p.y) == (b.y <= p.y)) continue;
    if (a.y > b.y) std::swap(a, b);
    if (p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) inside = !inside;
  }
  return inside;
}

bool isInside(const OdGePoint2dArray& polygon, OdGePoint2d point) { return holds(polygon, point); }
bool isInside(const OdGePoint3dArray& polygon, OdGePoint2d point) { return holds(polygon, point); }

SegmentParts partsInside(std::span<const OdGePoint2dArray> outlines, OdGePoint2d from, OdGePoint2d to) {
  const OdGeVector2d way = to - from;
  if (way.lengthSqrd() == 0) {
    const bool isIn = std::ranges::count_if(outlines, [&](const auto& outline) { return isInside(outline, from); }) % 2;
    return isIn ? SegmentParts{{0, 1}} : SegmentParts();
  }
  // Corners on the line lie on the side of it where isInside sees them.
  const bool isLeft = way.y > 0 || (way.y == 0 && way.x < 0);
  std::vector<double> passages;  // of the whole line
  for (const OdGePoint2dArray& outline : outlines) {
    for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) {
      const double a = way.crossProduct(outline[j] - from), b = way.crossProduct(outline[i] - from);
      if ((a > 0 || (a == 0 && isLeft)) == (b > 0 || (b == 0 && isLeft))) continue;
      passages.push_back((lerp(outline[j], outline[i], a / (a - b)) - from).dotProduct(way) / way.lengthSqrd());
    }
  }
  std::ranges::sort(passages);
  SegmentParts parts;
  for (size_t i = 0; i + 1 < passages.size(); i += 2) {
    const double start = std::max(passages[i], 0.0), end = std::min(passages[i + 1], 1.0);
    if (start < end) parts.emplace_back(start, end);
  }
  return parts;
}

SegmentParts othersThan(const SegmentParts& parts) {
  SegmentParts others;
  double start = 0;
  for (const auto& [from, to] : parts) {
    if (start < from) others.emplace_back(start, from);
    start = to;
  }
  if (start < 1) others.emplace_back(start, 1);
  return others;
}

SegmentParts commonParts(const SegmentParts& a, const SegmentParts& b) {
  SegmentParts common;
  for (size_t i = 0, k = 0; i < a.size() && k < b.size(); a[i].second < b[k].second ? ++i : ++k) {
    const double start = std::max(a[i].first, b[k].first), end = std::min(a[i].second, b[k].second);
    if (start < end) common.emplace_back(start, end);
  }
  return common;
}
