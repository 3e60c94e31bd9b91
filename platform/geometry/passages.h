// Where closed outlines cross a line, told edge by edge, and which parts of a segment on it lie within them.
#pragma once
#include "geometry/polygon.h"

class Passages {
 public:
  Passages(OdGePoint2d from, OdGePoint2d to) : from_(from), way_(to - from) {}
  // How far a point lies to the left of the line, times the length of the segment.
  double beside(const OdGePoint2d& point) const { return way_.crossProduct(point - from_); }
  void add(const OdGePoint2d& start, const OdGePoint2d& end) {
    const double a = beside(start), b = beside(end);
    if ((a > 0 || (a == 0 && isLeft_)) == (b > 0 || (b == 0 && isLeft_))) return;
    found_.push_back((lerp(start, end, a / (a - b)) - from_).dotProduct(way_) / way_.lengthSqrd());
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
  OdGeVector2d way_;
  // Corners on the line lie on the side of it where isInside sees them.
  bool isLeft_ = way_.y > 0 || (way_.y == 0 && way_.x < 0);
  std::vector<double> found_;  // of the whole line
};
