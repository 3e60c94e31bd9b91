/*
 * Brings lines, conics and NURBS curves into one form, then evaluates them and finds or limits
 * parameters by branching on `kind`. of() picks the factory from the curve's type. The factories
 * get the end points from evaluate(), so they must set the geometry first. paramOf() ignores the
 * bounds, while closestTo() and admit() respect them. A NURBS shape points to the curve's own
 * data, which must outlive it.
 */
#include "geometry/planar_shape.h"

#include "geometry/arc2d.h"
#include "geometry/conic.h"
#include "geometry/ellipse2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"

PlanarShape PlanarShape::fromLine(OdGePoint2d origin, OdGeVector2d vector, double lo, double hi) {
  PlanarShape s;
  s.origin = origin;
  s.u = vector;
  s.lo = lo;
  s.hi = hi;
  // An unbounded side has no end point: infinity times a zero component would give NaN.
  if (std::isfinite(lo)) s.ends[0] = s.evaluate(lo);
  if (std::isfinite(hi)) s.ends[1] = s.evaluate(hi);
  return s;
}
PlanarShape PlanarShape::fromConic(OdGePoint2d center, OdGeVector2d u, OdGeVector2d v, double lo, double hi) {
  PlanarShape s;
  s.kind = conic;
  s.origin = center;
  s.u = u;
  s.v = v;
  s.lo = lo;
  s.hi = hi;
  double a = u.length(), b = v.length(), size = std::max(a, b);
  // Compares the gap to a full turn as a length, not as an angle, so a large ellipse needs a
  // smaller angular gap to count as closed.
  s.closed = (Oda2PI - (hi - lo)) * size <= std::max(1e-10, 1e-15 * size);
  // Conjugate vectors describe a circle only if they are equally long and perpendicular. Both
  // limits are relative to the size.
  s.circular = std::abs(a - b) <= 1e-14 * size && std::abs(u.dotProduct(v)) <= 1e-14 * size * size;
  s.ends[0] = s.evaluate(lo);
  s.ends[1] = s.evaluate(hi);
  return s;
}
PlanarShape PlanarShape::fromNurbs(const OdGeNurbsData& data) {
  PlanarShape s;
  OdGeInterval range = data.interval();
  s.kind = nurbs;
  s.data = &data;
  s.lo = range.lowerBound();
  s.hi = range.upperBound();
  s.ends[0] = s.evaluate(s.lo);
  s.ends[1] = s.evaluate(s.hi);
  return s;
}
PlanarShape PlanarShape::of(const OdGeCurve2d& curve) {
  OdGeInterval range = curve.getInterval();
  switch (curve.type()) {
    case OdGeType::circArc: {
      auto& arc = static_cast<const OdGeCircArc2d&>(curve);
      OdGeVector2d u = arc.refVec() * arc.radius(), v = u.perpVector();
      // Negating v makes the parameter grow clockwise, so the start and end angles can stay as
      // they are.
      return fromConic(arc.center(), u, arc.isClockWise() ? -v : v, arc.startAng(), arc.endAng());
    }
    case OdGeType::ellipArc: {
      auto& arc = static_cast<const OdGeEllipArc2d&>(curve);
      return fromConic(arc.center(), arc.majorAxis() * arc.majorRadius(), arc.minorAxis() * arc.minorRadius(),
                       arc.startAng(), arc.endAng());
    }
    case OdGeType::nurbCurve:
      return fromNurbs(static_cast<const OdGeNurbCurve2d&>(curve).data());
    default: {
      OdGeVector2d vector;
      OdGePoint2d origin = curve.evaluate(0, 1, &vector);
      PlanarShape s = fromLine(origin, vector, range.lowerBound(), range.upperBound());
      // origin + vector may differ from the segment's own end in the last digits.
      if (curve.type() == OdGeType::lineSeg) s.ends[1] = curve.evalPoint(1);
      return s;
    }
  }
}

OdGePoint2d PlanarShape::evaluate(double t, OdGeVector2d* derivs, int order) const {
  if (kind == line) {
    if (order > 0) derivs[0] = u;
    if (order > 1) derivs[1] = {};
    return origin + u * t;
  }
  if (kind == nurbs) {
    // Holds two derivatives, so order may be at most 2. `derivs` needs room for that many and may
    // be null only for order 0.
    OdGeVector3d inSpace[2];
    OdGePoint2d p = data->evaluate(t, order, order ? inSpace : nullptr).convert2d();
    for (int i = 0; i < order; ++i) derivs[i] = inSpace[i].convert2d();
    return p;
  }
  double c = std::cos(t), s = std::sin(t);
  OdGeVector2d out = u * c + v * s;
  if (order > 0) derivs[0] = v * c - u * s;
  if (order > 1) derivs[1] = -out;
  return origin + out;
}

// For a conic, u × out and out × v are sine and cosine times u × v, which also holds for oblique
// vectors; `turn` removes the sign of u × v. With u = (2, 0), v = (0, 1) and out = (0, 1),
// atan2(2, 0) gives π/2. The result lies within ±π, whatever lo and hi are.
double PlanarShape::paramOf(OdGePoint2d p) const {
  if (kind == line) return (p - origin).dotProduct(u) / u.lengthSqrd();
  if (kind == nurbs) return data->closestParamTo(p);
  OdGeVector2d out = p - origin;
  double turn = u.crossProduct(v) < 0 ? -1 : 1;
  return std::atan2(turn * u.crossProduct(out), turn * out.crossProduct(v));
}
double PlanarShape::closestTo(OdGePoint2d p) const {
  if (kind == nurbs) return data->closestParamTo(p);
  if (kind == line) return std::clamp(paramOf(p), lo, hi);
  OdGeVector2d major = u, minor = v;
  // `shift` is the difference between angles from u and angles from the principal axis: the bounds
  // are moved by it, and the result is moved back.
  double shift = conic::principalAxes(major, minor), a = major.length(), b = minor.length();
  OdGeVector2d out = p - origin;
  return shift + conic::closestParamOnArc(a, b, a > 0 ? out.dotProduct(major) / a : 0,
                                          b > 0 ? out.dotProduct(minor) / b : 0, lo - shift, hi - shift);
}

bool PlanarShape::admit(double& t, double slack) const {
  if (kind == nurbs) return true;
  OdGeVector2d speed;
  evaluate(t, &speed, 1);
  // Turns the length into a parameter distance. At speed 10, a slack of 0.001 allows 0.0001.
  // Conics are capped at 0.1, since the speed may be tiny at the tips of a flat ellipse.
  double near = std::min(slack / speed.length(), kind == conic ? 0.1 : std::numeric_limits<double>::infinity());
  if (kind == conic) t = conic::withinTurn(t, lo, near);
  if (std::abs(t - lo) <= near)
    t = lo;
  else if (!closed && std::abs(t - hi) <= near)
    t = hi;
  return t >= lo && t <= hi;
}

double PlanarShape::largestCoordinate() const {
  auto size = [](OdGePoint2d p) { return std::max(std::abs(p.x), std::abs(p.y)); };
  double largest = kind == nurbs ? 0 : size(origin);
  // An upper bound is enough for estimating rounding errors: no point is further from the centre
  // than both lengths together.
  if (kind == conic) largest += u.length() + v.length();
  if (kind == nurbs) {
    for (const auto& p : data->points) largest = std::max(largest, size(p.convert2d()));
  }
  for (int i = 0; i < 2; ++i) {
    if (hasEnd(i)) largest = std::max(largest, size(ends[i]));
  }
  return largest;
}
double roundingTolerance(double tol, const PlanarShape& a, const PlanarShape& b) {
  // With coordinates of 1e6, a tolerance of 1e-10 becomes about 1.8e-9.
  return std::max(tol,
                  8 * std::numeric_limits<double>::epsilon() * std::max(a.largestCoordinate(), b.largestCoordinate()));
}
