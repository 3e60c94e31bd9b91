// Where two curves of the plane meet.
#pragma once
#include "geometry/curve2d.h"

struct OdGeMeeting2d {
  double t1, t2;  // on the first and on the second curve
  OdGePoint2d point;
};

// Points within the bounds of both curves, in ascending order on the first. Touching within the tolerance gives one
// point. A common stretch gives none, but sets `overlap`. A curve with itself: each crossing counts twice, the seam of
// a closed one too. Lines and arcs are solved without allocating: `found` keeps its memory between calls.
void intersect(const OdGeCurve2d& curve1, const OdGeCurve2d& curve2, const OdGeTol& tol, OdArray<OdGeMeeting2d>& found,
               bool* overlap = nullptr);

class OdGeCurveCurveInt2d {
 public:
  OdGeCurveCurveInt2d(const OdGeCurve2d& curve1, const OdGeCurve2d& curve2, const OdGeTol& tol = OdGeContext::gTol) {
    intersect(curve1, curve2, tol, points_, &overlap_);
  }
  int numIntPoints() const { return points_.length(); }
  OdGePoint2d intPoint(int i) const { return points_[i].point; }
  void getIntParams(int i, double& t1, double& t2) const { t1 = points_[i].t1, t2 = points_[i].t2; }
  bool isOverlapping() const { return overlap_; }

 private:
  OdArray<OdGeMeeting2d> points_;
  bool overlap_ = false;
};
