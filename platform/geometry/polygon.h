// Closed outlines of straight edges, without a repeated first point.
#pragma once
#include <span>
#include <vector>

#include "geometry/point.h"

// By the even-odd rule. An edge gives the same answer from both sides: of two polygons that share it one has the point.
bool isInside(const OdGePoint2dArray& polygon, OdGePoint2d point);
bool isInside(const OdGePoint3dArray& polygon, OdGePoint2d point);  // seen from above
// Whether an edge crosses the row of a point to its right: inside an odd number of them does.
inline bool isPassedBy(OdGePoint2d a, OdGePoint2d b, const OdGePoint2d& point) {
  if ((a.y <= point.y) == (b.y <= point.y)) return false;
  if (a.y > b.y) std::swap(a, b);
  return point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y);
}

// Parts of a segment one after another, each from and to a fraction of its way.
using SegmentParts = std::vector<std::pair<double, double>>;
SegmentParts partsInside(std::span<const OdGePoint2dArray> outlines, OdGePoint2d from, OdGePoint2d to);
SegmentParts othersThan(const SegmentParts& parts);
SegmentParts commonParts(const SegmentParts& a, const SegmentParts& b);
