// One segment of a polyline: straight, or an arc by its bulge. Places on it are fractions of its way; below 0 and above
// 1 they lie on its carrier.
#pragma once
#include <memory>

#include "geometry/bulge.h"
#include "geometry/matrix.h"

class OdGeCircArc3d;
class OdGeCurve3d;

struct PathSegment {
  OdGePoint3d start, end;
  double bulge = 0;
  OdGeVector3d normal{0, 0, 1};  // a positive bulge runs counter-clockwise about it

  bool isArc() const { return !isStraight(bulge) && !start.isEqualTo(end); }
  bool isCoincident() const { return start.isEqualTo(end); }
  OdGeCircArc3d arc() const;  // from start to end about its own normal
  std::unique_ptr<OdGeCurve3d> curve() const;
  // With its carrier before the start, behind the end or both.
  std::unique_ptr<OdGeCurve3d> extendedCurve(bool before, bool behind) const;

  double length() const;
  OdGePoint3d pointAt(double fraction) const;
  OdGeVector3d derivativeAt(double fraction, int order) const;  // as long as the radius on an arc, the chord on a line
  // A zero direction: plainly the nearest.
  double nearest(const OdGePoint3d& point, const OdGeVector3d& direction, bool before, bool behind) const;
};
