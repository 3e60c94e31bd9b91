// Finds circles of a given radius that are tangent to two curves.
#include <deque>

#include "core/user_break.h"
#include "geometry/arc3d.h"
#include "geometry/projected_curve.h"
#include "geometry/tolerances.h"

namespace {
// A curve to touch: an unbounded line, a full circle or ellipse, or a spline; and the parameter near which it was
// picked.
struct Touched {
  PlanarShape shape;
  double picked;

  bool isLine() const { return shape.kind == PlanarShape::line; }
  bool isSpline() const { return shape.kind == PlanarShape::nurbs; }
  bool isFree() const { return !isLine() && !shape.circular; }  // its offsets are neither lines nor circles
  double radius() const { return shape.u.length(); }
  OdGeVector2d normal() const { return shape.u.perpVector() / shape.u.length(); }
  double distanceFromLine(OdGePoint2d p) const { return (p - shape.origin).dotProduct(normal()); }

  // Parameter of the point where a circle with this centre touches the curve.
  double touchParam(OdGePoint2d center, double r) const {
    if (isLine()) return shape.paramOf(center);
    if (!shape.circular) return shape.closestTo(center);
    double near = shape.paramOf(center), far = near + OdaPI;
    auto miss = [&](double t) { return std::abs(shape.evaluate(t).distanceTo(center) - r); };
    return miss(far) < miss(near) ? far : near;
  }
  double distanceFromPick(double t) const {
    if (isLine()) return std::abs(t - picked) * shape.u.length();
    if (isSpline()) return shape.data->length(std::min(t, picked), std::max(t, picked), 1e-9);
    return std::abs(std::remainder(t - picked, Oda2PI)) * (shape.u.length() + shape.v.length()) / 2;
  }
  // Parameter t, moved by whole turns to be nearest to the picked one.
  double unwound(double t) const { return isLine() || isSpline() ? t : picked + std::remainder(t - picked, Oda2PI); }
};

// The centre whose tangent points are nearest to the picked points.
const OdGePoint2d* nearestToPicks(const std::vector<OdGePoint2d>& centers, double r,
                                  const std::vector<Touched>& curves) {
  const OdGePoint2d* best = nullptr;
  double shortest = std::numeric_limits<double>::infinity();
  for (const OdGePoint2d& center : centers) {
    if (isEscTyped()) return nullptr;
    double distance = 0;
    for (const Touched& curve : curves) distance += curve.distanceFromPick(curve.touchParam(center, r));
    if (distance < shortest - 1e-9 * std::abs(shortest) || !best) {
      shortest = distance;
      best = &center;
    }
  }
  return best;
}

std::vector<PlanarShape> offsets(const Touched& curve, double r) {
  if (curve.isLine()) {
    PlanarShape left = curve.shape, right = curve.shape;
    left.origin += curve.normal() * r;
    right.origin -= curve.normal() * r;
    return {left, right};
  }
  auto scaled = [&](double radius) {
    double f = radius / curve.radius();
    return PlanarShape::fromConic(curve.shape.origin, curve.shape.u * f, curve.shape.v * f, 0, Oda2PI);
  };
  double inner = std::abs(curve.radius() - r);
  if (inner <= 1e-12 * r) return {scaled(curve.radius() + r)};
  return {scaled(curve.radius() + r), scaled(inner)};
}

// How far a point is from being the centre of a circle that touches `other`; 0 for a solution.
double misses(const Touched& other, OdGePoint2d p, double r, double side) {
  if (other.isLine()) return other.distanceFromLine(p) - side * r;
  if (other.shape.circular) return p.distanceTo(other.shape.origin) - std::abs(other.radius() + side * r);
  return p.distanceTo(other.shape.evaluate(other.shape.closestTo(p))) - r;
}
void centersBeside(const Touched& free, const Touched& other, double r, std::vector<OdGePoint2d>& found) {
  const int steps = free.isSpline() ? std::max(96, 24 * free.shape.data->points.length()) : 720;
  const double start = free.shape.lo, length = free.shape.hi - start;
  const double rounding = other.isFree() ? roundingTolerance(0, free.shape, other.shape) : 0;
  // Beyond the end of a spline, a circle through its end point isn't tangent.
  auto touches = [&](OdGePoint2d center) {
    if (!other.isSpline()) return true;
    OdGeVector2d along;
    OdGePoint2d at = other.shape.evaluate(other.shape.closestTo(center), &along, 1);
    return std::abs((at - center).dotProduct(along)) < 1e-5 * r * along.length();
  };
  for (double side : {1.0, -1.0}) {
    for (double otherSide : {1.0, -1.0}) {
      if (otherSide < 0 && !other.isLine() && !other.shape.circular) continue;
      auto center = [&](double t) {
        OdGeVector2d d;
        OdGePoint2d p = free.shape.evaluate(t, &d, 1);
        return p + d.perpVector() * (side * r / d.length());
      };
      // If both are the same curve, the error is 0 apart from rounding, so add a margin to avoid false sign changes.
      auto value = [&](double t) { return misses(other, center(t), r, otherSide) + rounding; };
      double lo = start, atLo = value(lo);
      for (int i = 1; i <= steps; ++i) {
        if (isEscTyped()) return found.clear();
        double hi = start + length * i / steps, atHi = value(hi), a = lo, b = hi;
        if ((atLo < 0) != (atHi < 0)) {
          for (int k = 0; k < 60; ++k) {
            double middle = (a + b) / 2;
            ((value(middle) < 0) == (atLo < 0) ? a : b) = middle;
          }
          if (OdGePoint2d middle = center((a + b) / 2); touches(middle)) found.push_back(middle);
        }
        lo = hi;
        atLo = atHi;
      }
    }
  }
}

std::vector<OdGePoint2d> centersTouching(const Touched& a, const Touched& b, double r, double slack) {
  std::vector<OdGePoint2d> found;
  if (a.isFree()) {
    centersBeside(a, b, r, found);
    return found;
  }
  if (b.isFree()) {
    centersBeside(b, a, r, found);
    return found;
  }
  OdArray<OdGeMeeting2d> meetings;
  bool overlap = false;
  for (const PlanarShape& x : offsets(a, r)) {
    for (const PlanarShape& y : offsets(b, r)) {
      meetings.clear();
      meet(x, y, slack, meetings, overlap);
      for (const auto& m : meetings) found.push_back(m.point);
    }
  }
  return found;
}

// The plane that contains all curves, with a normal that points up.
bool commonPlane(const std::vector<const OdGeCurve3d*>& curves, OdGePlane& plane) {
  const OdGeTol near(1e-6);  // control points in a tilted plane are rounded
  const OdGeCurve3d* bent = nullptr;
  for (auto curve : curves) {
    const bool isSpline = curve->type() == OdGeType::nurbCurve;
    if (curve->type() == OdGeType::circArc || curve->type() == OdGeType::ellipArc || (isSpline && !curve->isLinear()))
      bent = curve;
    else if (isSpline)
      continue;
    else if (!dynamic_cast<const OdGeLinearEnt3d*>(curve))
      return false;
  }
  if (bent && !bent->isPlanar(plane, near)) return false;
  for (size_t i = 1; !bent && i < curves.size(); ++i) {
    if (!curves[0]->isCoplanarWith(*curves[i], plane, near)) return false;
  }
  for (auto curve : curves) {
    OdGePlane shared;
    if (bent && curve != bent && !bent->isCoplanarWith(*curve, shared, near)) return false;
  }
  OdGeVector3d n = plane.normal();
  double up = std::abs(n.z) > 1e-10 ? n.z : std::abs(n.y) > 1e-10 ? n.y : n.x;
  if (up < 0) plane.reverseNormal();
  return !n.isZeroLength();
}

bool solve(const std::vector<const OdGeCurve3d*>& curves, const std::vector<double*>& params, double radius,
           OdGeCircArc3d& result) {
  OdGePlane plane;
  if (!commonPlane(curves, plane)) return false;
  // Put the origin near the picked points, to keep coordinates small and precise.
  OdGePoint3d base = curves[0]->evalPoint(*params[0]);
  OdGeVector3d u, v;
  OdGePoint3d origin;
  plane.get(origin, u, v);
  plane = OdGePlane(plane.closestPointTo(base), u, v);

  std::vector<Touched> touched;
  std::deque<ProjectedCurve> shadows;  // owns the data of the splines
  for (size_t i = 0; i < curves.size(); ++i) {
    PlanarShape s = shadows.emplace_back(*curves[i], plane).shape;
    if (s.kind != PlanarShape::nurbs && s.u.length() == 0) return false;
    constexpr double infinite = std::numeric_limits<double>::infinity();
    if (s.kind == PlanarShape::line) {
      s.lo = -infinite;
      s.hi = infinite;
    } else if (s.kind == PlanarShape::conic)
      s = PlanarShape::fromConic(s.origin, s.u, s.v, 0, Oda2PI);
    touched.push_back({s, *params[i]});
  }
  const auto centers = centersTouching(touched[0], touched[1], radius, pointToleranceAt(base));
  const OdGePoint2d* best = nearestToPicks(centers, radius, touched);
  if (!best) return false;
  for (size_t i = 0; i < curves.size(); ++i) {
    *params[i] = touched[i].unwound(touched[i].touchParam(*best, radius));
  }
  result = OdGeCircArc3d(plane.evalPoint(*best), plane.normal(), radius);
  return true;
}
}

bool OdGeCircArc3d::set(const OdGeCurve3d& curve1, const OdGeCurve3d& curve2, double radius, double& t1, double& t2) {
  return radius > 0 && std::isfinite(radius) && solve({&curve1, &curve2}, {&t1, &t2}, radius, *this);
}
