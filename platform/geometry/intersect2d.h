// Intersections of two curves in the plane.
#pragma once
#include "geometry/curve2d.h"

struct OdGeMeeting2d {
  double t1, t2;  // parameters on the first and the second curve
  OdGePoint2d point;
};

// Intersections within the bounds of both curves, sorted by the parameter on the first. Curves that touch within the
// tolerance have one intersection. A common stretch gives no points but sets `overlap`. If both are the same curve,
// each self-intersection is listed twice, as is the start of a closed curve. Lines and arcs need no allocation if
// `found` is reused between calls.
void intersect(const OdGeCurve2d& curve1, const OdGeCurve2d& curve2, const OdGeTol& tol, OdArray<OdGeMeeting2d>& found,
               bool* overlap = nullptr);

class OdGeCurveCurveInt2d {
 public:
  OdGeCurveCurveInt2d(const OdGeCurve2d& curve1, const OdGeCurve2d& curve2, const OdGeTol& tol = OdGeContext::gTol) {
    intersect(curve1, curve2, tol, points_, &overlap_);
  }
  int numIntPoints() const { return points_.length(); }
  OdGePoint2d intPoint(int i) const { return points_[i].point; }
  void getIntParams(int i, double& t1, double& t2) const {
    t1 = points_[i].t1;
    t2 = points_[i].t2;
  }
  bool isOverlapping() const { return overlap_; }

 private:
  OdArray<OdGeMeeting2d> points_;
  bool overlap_ = false;
};
