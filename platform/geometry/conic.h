// What circles and ellipses of the plane and of space have in common: centre + u · cos t + v · sin t.
#pragma once
#include "geometry/point.h"

namespace conic {
// The angle within one turn from start. What falls short of start by no more than the slack is start itself.
double withinTurn(double angle, double start, double slack);
// The ends of an arc as its classes keep them: an end that is not after the start gains a turn.
double endAfter(double start, double end);
// The angle in [start, end] nearest to one on the circle.
double clampToArc(double angle, double start, double end);
// Of the point of the full ellipse nearest to (x, y) in the system of its axes; radii a, b.
double closestParam(double a, double b, double x, double y);
// The same on the arc from start to end.
double closestParamOnArc(double a, double b, double x, double y, double start, double end);
// Calls add(t) for each turning point of a coordinate with these parts of u and v, within [start, end].
template <class Add>
void turningPoints(double u, double v, double start, double end, const Add& add) {
  if (u == 0 && v == 0) return;
  double t = std::atan2(v, u), k = std::ceil((start - t) / OdaPI);
  for (t += k * OdaPI; t < end; t += OdaPI) add(t);
}
// The axes of the ellipse spanned by two conjugate vectors, the longer one first, and the angle that its parameters
// lose. Vectors of equal length at right angles stay as they are.
template <class Vector>
double principalAxes(Vector& u, Vector& v) {
  double uu = u.lengthSqrd(), vv = v.lengthSqrd(), uv = u.dotProduct(v), size = std::max(uu, vv);
  double shift = 0;
  if (std::abs(uv) > 1e-15 * size)
    shift = std::atan2(2 * uv, uu - vv) / 2;
  else if (vv > uu * (1 + 1e-14))
    shift = OdaPI2;
  if (shift == 0) return 0;
  double c = shift == OdaPI2 ? 0 : std::cos(shift), s = std::sin(shift);
  Vector major = u * c + v * s;
  v = v * c - u * s, u = major;
  return shift;
}
}  // namespace conic
