// Closed outlines of straight edges, without a repeated first point.
#pragma once
#include <span>
#include <vector>

#include "geometry/point.h"

// By the even-odd rule. An edge gives the same answer from both sides: of two polygons that share it one has the point.
bool isInside(const OdGePoint2dArray& polygon, OdGePoint2d point);
bool isInside(const OdGePoint3dArray& polygon, OdGePoint2d point);  // seen from above

// Parts of a segment one after another, each from and to a fraction of its way.
using SegmentParts = std::vector<std::pair<double, double>>;
SegmentParts partsInside(std::span<const OdGePoint2dArray> outlines, OdGePoint2d from, OdGePoint2d to);
SegmentParts othersThan(const SegmentParts& parts);
SegmentParts commonParts(const SegmentParts& a, const SegmentParts& b);
