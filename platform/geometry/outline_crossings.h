// Collects the intersections of closed outlines with a segment's line, edge by edge, and returns the parts of the
// segment inside the outlines.
#pragma once
#include "geometry/polygon.h"

class OutlineCrossings {
 public:
  OutlineCrossings(OdGePoint2d from, OdGePoint2d to) : from_(from), direction_(to - from) {}
  // Distance of a point to the left of the line, times the length of the segment.
  double beside(const OdGePoint2d& point) const { return direction_.crossProduct(point - from_); }
  void add(const OdGePoint2d& start, const OdGePoint2d& end) {
    const double a = beside(start), b = beside(end);
    if ((a > 0 || (a == 0 && isLeft_)) == (b > 0 || (b == 0 && isLeft_))) return;
    found_.push_back((lerp(start, end, a / (a - b)) - from_).dotProduct(direction_) / direction_.lengthSqrd());
  }
  SegmentParts partsInside() {
    std::ranges::sort(found_);
    SegmentParts parts;
    for (size_t i = 0; i + 1 < found_.size(); i += 2) {
      const double start = std::max(found_[i], 0.0), end = std::min(found_[i + 1], 1.0);
      if (start < end) parts.emplace_back(start, end);
    }
    return parts;
  }

 private:
  OdGePoint2d from_;
  OdGeVector2d direction_;
  // Assigns vertices on the line to one of its sides, consistently with isInside().
  bool isLeft_ = direction_.y > 0 || (direction_.y == 0 && direction_.x < 0);
  std::vector<double> found_;  // parameters on the unbounded line
};
