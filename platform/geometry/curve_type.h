// Curve types, with the same numbers in the plane and in space.
#pragma once

enum class OdGeType : int {
  circArc = 10,
  ellipArc = 16,
  line = 20,
  ray = 21,
  lineSeg = 22,
  spline = 33,  // base type, only for isKindOf()
  nurbCurve = 36,
  polyline = 37,
  compositeCurve = 38,
};
