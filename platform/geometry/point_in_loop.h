// Even-odd test of a point in one loop of exact curves: counts the intersections with a ray from the point to the
// right.
#pragma once
#include "geometry/curve2d.h"

struct Bezier;

class PointInLoop {
 public:
  explicit PointInLoop(OdGePoint2d point) : point_(point) {}
  void add(const OdGeCurve2d& edge);      // in consecutive order; gaps between edges are closed by segments
  void close() { lineTo(first_); }        // adds a segment from the last end to the first start
  bool isInside() const { return odd_; }  // only valid for a closed loop; arbitrary for points on an edge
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
