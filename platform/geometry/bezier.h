// One span of a NURBS curve from parameter lo to hi, as a Bézier curve. Searches subdivide these.
#pragma once
#include "geometry/nurbs.h"

struct Bezier {
  Bezier() {}  // leaves the control points uninitialised
  int degree = 1;
  double lo = 0, hi = 1;
  double at[OdGeNurbsData::kMaxDegree + 1][4];  // homogeneous coordinates: x·w, y·w, z·w, w

  OdGePoint3d point(int i) const { return {at[i][0] / at[i][3], at[i][1] / at[i][3], at[i][2] / at[i][3]}; }
  OdGePoint3d start() const { return point(0); }
  OdGePoint3d end() const { return point(degree); }
  OdGeExtents3d box() const;  // box of the control points; contains the curve
  void halve(Bezier& first, Bezier& second) const;
  // Lower bound of the cosine between the tangents and the chord; -1 if unknown.
  double turning() const;
};
