// One span of a NURBS curve, from lo to hi, as a Bézier curve: what the searches divide.
#pragma once
#include "geometry/nurbs.h"

struct Bezier {
  Bezier() {}  // leaves the control points as they are
  int degree = 1;
  double lo = 0, hi = 1;
  double at[OdGeNurbsData::kMaxDegree + 1][4];  // x·w, y·w, z·w, w

  OdGePoint3d point(int i) const { return {at[i][0] / at[i][3], at[i][1] / at[i][3], at[i][2] / at[i][3]}; }
  OdGePoint3d start() const { return point(0); }
  OdGePoint3d end() const { return point(degree); }
  OdGeExtents3d box() const;  // of the control points: holds the curve
  void halve(Bezier& first, Bezier& second) const;
  // All tangents lie within this cosine of the chord's direction; -1 when there is no saying.
  double turning() const;
};
