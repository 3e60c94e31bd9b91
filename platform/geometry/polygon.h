// Closed polygons, without a repeated first point.
#pragma once
#include <span>
#include <vector>

#include "geometry/point.h"

// Point in polygon, by the even-odd rule. Of two polygons with a common edge, exactly one contains a point on that
// edge.
bool isInside(const OdGePoint2dArray& polygon, OdGePoint2d point);
bool isInside(const OdGePoint3dArray& polygon, OdGePoint2d point);  // projected onto the XY plane
// Whether a horizontal ray from the point to the right crosses the edge. A point is inside if the number of such edges
// is odd.
inline bool isPassedBy(OdGePoint2d a, OdGePoint2d b, const OdGePoint2d& point) {
  if ((a.y <= point.y) == (b.y <= point.y)) return false;
  if (a.y > b.y) std::swap(a, b);
  return point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y);
}

// Sorted parts of a segment, each from and to a fraction of its length.
using SegmentParts = std::vector<std::pair<double, double>>;
SegmentParts partsInside(std::span<const OdGePoint2dArray> outlines, OdGePoint2d from, OdGePoint2d to);
SegmentParts complementOf(const SegmentParts& parts);
SegmentParts commonParts(const SegmentParts& a, const SegmentParts& b);
