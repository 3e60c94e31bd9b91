// Where two curves in space meet.
#pragma once
#include "geometry/curve3d.h"

// Points within the bounds of both, in ascending order on the first curve. Touching within the tolerance gives one
// point, a common stretch none. A curve with itself: each crossing counts twice, the seam of a closed one too,
// neighbouring segments don't cross at their common vertex. Esc ends a search that takes more than a moment: then none
// is found, and isEscTyped(). One of very many ends the command: core/given_up.h.
class OdGeCurveCurveInt3d {
 public:
  struct Common {
    double t1, t2;
    OdGePoint3d point;
  };
  // The normal of the plane that holds both curves, when the caller knows it. Without a tolerance they meet where they
  // come to one place.
  OdGeCurveCurveInt3d(const OdGeCurve3d& curve1, const OdGeCurve3d& curve2,
                      const OdGeVector3d& planeNormal = OdGeVector3d::kIdentity);
  OdGeCurveCurveInt3d(const OdGeCurve3d& curve1, const OdGeCurve3d& curve2, const OdGeVector3d& planeNormal,
                      const OdGeTol& tol);
  int numIntPoints() const { return points_.length(); }
  const OdGePoint3d& intPoint(int i) const { return points_[i].point; }
  void getIntParams(int i, double& t1, double& t2) const { t1 = points_[i].t1, t2 = points_[i].t2; }

 private:
  OdArray<Common> points_;
};
