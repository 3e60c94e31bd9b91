// Intersections of two curves in space.
#pragma once
#include "geometry/curve3d.h"

// Intersections within the bounds of both curves, sorted by the parameter on the first. Curves that touch within the
// tolerance have one intersection, a common stretch has none. If both are the same curve, each self-intersection is
// listed twice, as is the start of a closed curve; consecutive segments don't intersect at their common vertex.
// If the user cancels a long search with Esc, there are no points and isEscTyped() is true. If they gave up on the
// whole command, throws: core/cancellation.h.
class OdGeCurveCurveInt3d {
 public:
  struct Common {
    double t1, t2;
    OdGePoint3d point;
  };
  // planeNormal: normal of the plane that contains both curves, if known. The overload without a tolerance uses one
  // that suits the size of the coordinates.
  OdGeCurveCurveInt3d(const OdGeCurve3d& curve1, const OdGeCurve3d& curve2,
                      const OdGeVector3d& planeNormal = OdGeVector3d::kIdentity);
  OdGeCurveCurveInt3d(const OdGeCurve3d& curve1, const OdGeCurve3d& curve2, const OdGeVector3d& planeNormal,
                      const OdGeTol& tol);
  int numIntPoints() const { return points_.length(); }
  const OdGePoint3d& intPoint(int i) const { return points_[i].point; }
  void getIntParams(int i, double& t1, double& t2) const {
    t1 = points_[i].t1;
    t2 = points_[i].t2;
  }

 private:
  OdArray<Common> points_;
};
