// Functions shared by circles and ellipses in the plane and in space: centre + u · cos t + v · sin t.
#pragma once
#include "geometry/point.h"

namespace conic {
// Normalises an angle to one turn from `start`. An angle less than `slack` before start becomes start itself.
double withinTurn(double angle, double start, double slack);
// Adds a turn to an end angle that isn't after the start.
double endAfter(double start, double end);
// The angle in [start, end] that is nearest on the circle.
double clampToArc(double angle, double start, double end);
// Parameter of the point on the full ellipse nearest to (x, y), in the coordinate system of its axes; radii a, b.
double closestParam(double a, double b, double x, double y);
// The same for the arc from start to end.
double closestParamOnArc(double a, double b, double x, double y, double start, double end);
// Calls add(t) for each extremum in [start, end] of a coordinate to which the axes contribute u · cos t + v · sin t.
template <class Add>
void turningPoints(double u, double v, double start, double end, const Add& add) {
  if (u == 0 && v == 0) return;
  double t = std::atan2(v, u), k = std::ceil((start - t) / OdaPI);
  for (t += k * OdaPI; t < end; t += OdaPI) add(t);
}
// Replaces two conjugate vectors of an ellipse by its principal axes, the longer one first. Returns the angle to
// subtract from parameters. Perpendicular vectors of equal length stay unchanged.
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
  v = v * c - u * s;
  u = major;
  return shift;
}
}  // namespace conic
