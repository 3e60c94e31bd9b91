// One segment of a polyline: a line, or an arc if it has a bulge. Positions on it are fractions from 0 to 1; smaller
// and greater values are on its extension.
#pragma once
#include <memory>

#include "geometry/bulge.h"
#include "geometry/matrix.h"

class OdGeCircArc3d;
class OdGeCurve3d;

struct PathSegment {
  OdGePoint3d start, end;
  double bulge = 0;
  OdGeVector3d normal{0, 0, 1};  // arcs with a positive bulge run counter-clockwise about it

  bool isArc() const { return !isStraight(bulge) && !start.isEqualTo(end); }
  bool isCoincident() const { return start.isEqualTo(end); }
  OdGeCircArc3d arc() const;  // from start to end about its own normal
  std::unique_ptr<OdGeCurve3d> curve() const;
  // Including the extension before the start and/or after the end.
  std::unique_ptr<OdGeCurve3d> extendedCurve(bool before, bool behind) const;

  double length() const;
  OdGePoint3d pointAt(double fraction) const;
  OdGeVector3d derivativeAt(double fraction, int order) const;  // length: radius for an arc, chord length for a line
  // The fraction of the nearest point, as seen along `direction`. A zero direction means the nearest in space.
  double nearest(const OdGePoint3d& point, const OdGeVector3d& direction, bool before, bool behind) const;
};
