// The even-odd rule for one loop of exact curves: counts what a ray from the point to the right crosses.
#pragma once
#include "geometry/curve2d.h"

struct Bezier;

class PointInLoop {
 public:
  explicit PointInLoop(OdGePoint2d point) : point_(point) {}
  void add(const OdGeCurve2d& edge);      // head to tail; what lies between two edges counts as a straight one
  void close() { lineTo(first_); }        // a straight edge from the last end to the first start
  bool isInside() const { return odd_; }  // of the closed loop; either answer for a point on an edge
  OdGePoint2d firstPoint() const { return first_; }
  OdGePoint2d lastPoint() const { return last_; }

 private:
  bool isBelow(OdGePoint2d p) const { return p.y <= point_.y; }
  void moveOn(OdGePoint2d start);
  void lineTo(OdGePoint2d end);
  void conic(const OdGeCurve2d& edge);
  void bezier(const Bezier& piece, int depth);

  OdGePoint2d point_, first_, last_;
  bool started_ = false, odd_ = false;
};
