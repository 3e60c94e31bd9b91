/*
 * Tests points against polygons and computes which parts of a segment lie inside. Parts are
 * fractions from 0 to 1; complementOf and commonParts go through them once and therefore need them
 * sorted and without overlaps.
 */
#include "geometry/polygon.h"

#include "geometry/outline_crossings.h"

template <class Points>
static bool holds(const Points& polygon, const OdGePoint2d& p) {
  const auto flat = [](const auto& corner) { return OdGePoint2d(corner.x, corner.y); };
  bool inside = false;
  // Starts with the closing edge, from the last corner to the first.
  for (size_t i = 0, j = polygon.size() - 1; i < polygon.size(); j = i++)
    inside ^= isPassedBy(flat(polygon[i]), flat(polygon[j]), p);
  return inside;
}

bool isInside(const OdGePoint2dArray& polygon, OdGePoint2d point) { return holds(polygon, point); }
bool isInside(const OdGePoint3dArray& polygon, OdGePoint2d point) { return holds(polygon, point); }

SegmentParts partsInside(std::span<const OdGePoint2dArray> outlines, OdGePoint2d from, OdGePoint2d to) {
  const OdGeVector2d edge = to - from;
  if (edge.lengthSqrd() == 0) {
    // A segment without length is inside as a whole or not at all; an even count means that it
    // lies in a hole or outside.
    const bool isIn = std::ranges::count_if(outlines, [&](const auto& outline) { return isInside(outline, from); }) % 2;
    return isIn ? SegmentParts{{0, 1}} : SegmentParts();
  }
  OutlineCrossings crossings(from, to);
  for (const OdGePoint2dArray& outline : outlines)
    for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) crossings.add(outline[j], outline[i]);
  return crossings.partsInside();
}

SegmentParts complementOf(const SegmentParts& parts) {
  SegmentParts others;
  double start = 0;
  for (const auto& [from, to] : parts) {
    // {0.2, 0.5} gives {0, 0.2} and {0.5, 1}; parts that touch leave no gap.
    if (start < from) others.emplace_back(start, from);
    start = to;
  }
  if (start < 1) others.emplace_back(start, 1);
  return others;
}

SegmentParts commonParts(const SegmentParts& a, const SegmentParts& b) {
  SegmentParts common;
  // Moves past the part that ends first, since the other may overlap the next one too.
  for (size_t i = 0, k = 0; i < a.size() && k < b.size(); a[i].second < b[k].second ? ++i : ++k) {
    const double start = std::max(a[i].first, b[k].first), end = std::min(a[i].second, b[k].second);
    if (start < end) common.emplace_back(start, end);
  }
  return common;
}
