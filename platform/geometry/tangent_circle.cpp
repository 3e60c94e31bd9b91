// Circles that touch two or three given curves.
#include <deque>

#include "geometry/arc3d.h"
#include "geometry/shadow.h"

namespace {
// A line, circle or ellipse taken whole, or a spline, with the parameter near which it was picked.
struct Touched {
  PlanarShape shape;
  double picked;

  bool isLine() const { return shape.kind == PlanarShape::line; }
  bool isSpline() const { return shape.kind == PlanarShape::nurbs; }
  bool isFree() const { return !isLine() && !shape.circular; }  // its parallels are no lines or circles
  double radius() const { return shape.u.length(); }
  OdGeVector2d normal() const { return shape.u.perpVector() / shape.u.length(); }
  double distanceFromLine(OdGePoint2d p) const { return (p - shape.origin).dotProduct(normal()); }

  // Where a circle about this centre touches.
  double touchParam(OdGePoint2d center, double r) const {
    if (isLine()) return shape.paramOf(center);
    if (!shape.circular) return shape.closestTo(center);
    double near = shape.paramOf(center), far = near + OdaPI;
    auto miss = [&](double t) { return std::abs(shape.evaluate(t).distanceTo(center) - r); };
    return miss(far) < miss(near) ? far : near;
  }
  double wayFromPick(double t) const {
    if (isLine()) return std::abs(t - picked) * shape.u.length();
    if (isSpline()) return shape.data->length(std::min(t, picked), std::max(t, picked), 1e-9);
    return std::abs(std::remainder(t - picked, Oda2PI)) * (shape.u.length() + shape.v.length()) / 2;
  }
  // The picked parameter plus the shorter way to t.
  double unwound(double t) const { return isLine() || isSpline() ? t : picked + std::remainder(t - picked, Oda2PI); }
};

struct Circle {
  OdGePoint2d center;
  double radius;
};

// The one whose points of tangency are nearest to the picks.
const Circle* nearestToPicks(const std::vector<Circle>& circles, const std::vector<Touched>& curves) {
  const Circle* best = nullptr;
  double shortest = std::numeric_limits<double>::infinity();
  for (const Circle& circle : circles) {
    double way = 0;
    for (const Touched& curve : curves) way += curve.wayFromPick(curve.touchParam(circle.center, circle.radius));
    if (way < shortest - 1e-9 * std::abs(shortest) || !best) shortest = way, best = &circle;
  }
  return best;
}

std::vector<PlanarShape> offsets(const Touched& curve, double r) {
  if (curve.isLine()) {
    PlanarShape left = curve.shape, right = curve.shape;
    left.origin += curve.normal() * r, right.origin -= curve.normal() * r;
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

// How far a point beside a free curve is from being the centre of a circle that touches the other curve too.
double misses(const Touched& other, OdGePoint2d p, double r, double side) {
  if (other.isLine()) return other.distanceFromLine(p) - side * r;
  if (other.shape.circular) return p.distanceTo(other.shape.origin) - std::abs(other.radius() + side * r);
  return p.distanceTo(other.shape.evaluate(other.shape.closestTo(p))) - r;
}
void centersBeside(const Touched& free, const Touched& other, double r, std::vector<Circle>& found) {
  const int steps = free.isSpline() ? std::max(96, 24 * free.shape.data->points.length()) : 720;
  const double start = free.shape.lo, length = free.shape.hi - start;
  // At the end of a spline a circle may pass without touching.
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
      auto value = [&](double t) { return misses(other, center(t), r, otherSide); };
      double lo = start, atLo = value(lo);
      for (int i = 1; i <= steps; ++i) {
        double hi = start + length * i / steps, atHi = value(hi), a = lo, b = hi;
        if ((atLo < 0) != (atHi < 0)) {
          for (int k = 0; k < 60; ++k) {
            double middle = (a + b) / 2;
            ((value(middle) < 0) == (atLo < 0) ? a : b) = middle;
          }
          if (OdGePoint2d middle = center((a + b) / 2); touches(middle)) found.push_back({middle, r});
        }
        lo = hi, atLo = atHi;
      }
    }
  }
}

std::vector<Circle> touchingTwo(const Touched& a, const Touched& b, double r) {
  std::vector<Circle> found;
  if (a.isFree()) return centersBeside(a, b, r, found), found;
  if (b.isFree()) return centersBeside(b, a, r, found), found;
  OdArray<OdGeMeeting2d> meetings;
  bool overlap = false;
  for (const PlanarShape& x : offsets(a, r)) {
    for (const PlanarShape& y : offsets(b, r)) {
      meetings.clear();
      meet(x, y, attainable(OdGeContext::gTol.equalPoint(), x, y), meetings, overlap);
      for (const auto& m : meetings) found.push_back({m.point, r});
    }
  }
  return found;
}

// With q = x² + y² - r² a circle (x, y, r) touches a line when n·(x, y) - side·r = n·o, and a circle about c of radius
// R when q - 2c·(x, y) - 2·side·R·r = R² - c². Three such equations leave a line of solutions, on which q decides.
std::vector<Circle> touchingThree(const std::vector<Touched>& curves, double scale) {
  std::vector<Circle> found;
  for (int signs = 0; signs < 4; ++signs) {
    double m[3][5];  // x, y, r, q and the right-hand side, in units of scale
    for (int i = 0; i < 3; ++i) {
      double side = i > 0 && (signs >> (i - 1) & 1) ? -1 : 1;
      OdGeVector2d o = curves[i].shape.origin.asVector() / scale;
      if (curves[i].isLine()) {
        OdGeVector2d n = curves[i].normal();
        m[i][0] = n.x, m[i][1] = n.y, m[i][2] = -side, m[i][3] = 0, m[i][4] = n.dotProduct(o);
      } else {
        double r = curves[i].radius() / scale;
        m[i][0] = -2 * o.x, m[i][1] = -2 * o.y, m[i][2] = -2 * side * r, m[i][3] = 1;
        m[i][4] = r * r - o.lengthSqrd();
      }
    }
    int pivot[3], free = 6;
    bool solvable = true;
    for (int i = 0; i < 3 && solvable; ++i) {  // Gauss and Jordan, with the largest entry of all as the next pivot
      int row = i, column = 0;
      double largest = 0;
      for (int r = i; r < 3; ++r) {
        for (int c = 0; c < 4; ++c) {
          if (std::abs(m[r][c]) > largest) largest = std::abs(m[r][c]), row = r, column = c;
        }
      }
      solvable = largest > 1e-11;
      std::swap_ranges(m[i], m[i] + 5, m[row]);
      pivot[i] = column, free -= column;
      for (int r = 0; r < 3 && solvable; ++r) {
        double factor = r == i ? 0 : m[r][column] / m[i][column];
        for (int c = 0; c < 5; ++c) m[r][c] -= factor * m[i][c];
        if (r != i) m[r][column] = 0;
      }
    }
    if (!solvable) continue;
    double base[4] = {}, along[4] = {};
    along[free] = 1;
    for (int i = 0; i < 3; ++i) {
      base[pivot[i]] = m[i][4] / m[i][pivot[i]], along[pivot[i]] = -m[i][free] / m[i][pivot[i]];
    }
    double a = along[0] * along[0] + along[1] * along[1] - along[2] * along[2];
    double b = base[0] * along[0] + base[1] * along[1] - base[2] * along[2] - along[3] / 2;
    double c = base[0] * base[0] + base[1] * base[1] - base[2] * base[2] - base[3];
    auto add = [&](double k) {
      double r = std::abs(base[2] + k * along[2]) * scale;
      OdGePoint2d center((base[0] + k * along[0]) * scale, (base[1] + k * along[1]) * scale);
      if (std::isfinite(r) && r > 1e-10 * scale && r < 1e10 * scale) found.push_back({center, r});
    };
    double size = std::max({std::abs(a), std::abs(b), std::abs(c)}), under = b * b - a * c;
    if (under < -1e-12 * size * size) continue;
    double root = std::sqrt(std::max(under, 0.0)), larger = b < 0 ? -b + root : -b - root;
    if (std::abs(a) > 1e-13 * size) add(larger / a);
    if (larger != 0) add(c / larger);
  }
  return found;
}

// With ellipses: Newton's method on the centre, the radius and the points of tangency, from the circle through the
// picked points and from places about them.
bool settle(const std::vector<Touched>& curves, const double* start, Circle& circle) {
  double x[6];
  OdGePoint2d p[3];
  for (int i = 0; i < 3; ++i) x[3 + i] = start[i], p[i] = curves[i].shape.evaluate(start[i]);
  OdGeCircArc3d through;
  if (!through.set({p[0], 0}, {p[1], 0}, {p[2], 0})) return false;
  x[0] = through.center().x, x[1] = through.center().y, x[2] = through.radius();
  for (int step = 0; step < 40; ++step) {
    double m[6][7] = {}, change = 0;
    for (int i = 0; i < 3; ++i) {
      OdGeVector2d d[2], out = OdGePoint2d(x[0], x[1]) - curves[i].shape.evaluate(x[3 + i], d, 2);
      double speed = d[0].length(), distance = out.length();
      double *at = m[2 * i], *upright = m[2 * i + 1];
      at[0] = out.x / distance, at[1] = out.y / distance, at[2] = -1, at[3 + i] = -out.dotProduct(d[0]) / distance;
      at[6] = distance - x[2];
      upright[0] = d[0].x / speed, upright[1] = d[0].y / speed;
      upright[3 + i] = (out.dotProduct(d[1]) - speed * speed) / speed, upright[6] = out.dotProduct(d[0]) / speed;
    }
    for (int i = 0; i < 6; ++i) {
      int row = i;
      for (int r = i + 1; r < 6; ++r) row = std::abs(m[r][i]) > std::abs(m[row][i]) ? r : row;
      std::swap_ranges(m[i], m[i] + 7, m[row]);
      for (int r = 0; r < 6; ++r) {
        double factor = r == i ? 0 : m[r][i] / m[i][i];
        for (int c = i; c < 7; ++c) m[r][c] -= factor * m[i][c];
      }
    }
    for (int i = 0; i < 6; ++i) x[i] -= m[i][6] / m[i][i], change = std::max(change, std::abs(m[i][6] / m[i][i]));
    if (!std::isfinite(change)) return false;
    if (change <= 1e-13 * (1 + x[2])) {
      circle = {{x[0], x[1]}, x[2]};
      return x[2] > 0;
    }
  }
  return false;
}
std::vector<Circle> touchingThreeWithEllipse(const std::vector<Touched>& curves, double scale) {
  std::vector<Circle> found;
  for (int shift = 0; shift < 27; ++shift) {
    double start[3];
    for (int i = 0, s = shift; i < 3; ++i, s /= 3) {
      double step = curves[i].isLine() ? 0.2 * scale / curves[i].radius() : 0.5;
      start[i] = curves[i].picked + step * (s % 3 == 2 ? -1 : s % 3);
    }
    Circle circle;
    if (settle(curves, start, circle)) found.push_back(circle);
  }
  return found;
}

// The plane that holds them all, with a normal that points up.
bool commonPlane(const std::vector<const OdGeCurve3d*>& curves, OdGePlane& plane) {
  const OdGeTol near(1e-6);  // control points in a tilted plane are rounded
  const OdGeCurve3d* bent = nullptr;
  for (auto curve : curves) {
    const bool isSpline = curve->type() == OdGeType::nurbCurve && curves.size() == 2;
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
  // Near the picks the numbers are small, wherever the drawing lies.
  OdGePoint3d base = curves[0]->evalPoint(*params[0]);
  OdGeVector3d u, v;
  OdGePoint3d origin;
  plane.get(origin, u, v);
  plane = OdGePlane(plane.closestPointTo(base), u, v);

  std::vector<Touched> touched;
  std::deque<Shadow> shadows;  // hold the data of splines
  double scale = radius;
  bool ellipses = false;
  for (size_t i = 0; i < curves.size(); ++i) {
    PlanarShape s = shadows.emplace_back(*curves[i], plane).shape;
    if (s.kind != PlanarShape::nurbs && s.u.length() == 0) return false;
    constexpr double infinite = std::numeric_limits<double>::infinity();
    if (s.kind == PlanarShape::line)
      s.lo = -infinite, s.hi = infinite;
    else if (s.kind == PlanarShape::conic)
      s = PlanarShape::fromConic(s.origin, s.u, s.v, 0, Oda2PI);
    OdGeVector2d toPick = s.evaluate(*params[i]).asVector();
    scale = std::max({scale, toPick.length(), s.kind == PlanarShape::line ? 0 : s.u.length()});
    ellipses = ellipses || (s.kind == PlanarShape::conic && !s.circular);
    touched.push_back({s, *params[i]});
  }
  if (scale <= 0) scale = 1;
  std::vector<Circle> circles = curves.size() == 2 ? touchingTwo(touched[0], touched[1], radius)
                                : ellipses         ? touchingThreeWithEllipse(touched, scale)
                                                   : touchingThree(touched, scale);
  const Circle* best = nearestToPicks(circles, touched);
  if (!best) return false;
  for (size_t i = 0; i < curves.size(); ++i) {
    *params[i] = touched[i].unwound(touched[i].touchParam(best->center, best->radius));
  }
  result = OdGeCircArc3d(plane.evalPoint(best->center), plane.normal(), best->radius);
  return true;
}
}

bool OdGeCircArc3d::set(const OdGeCurve3d& curve1, const OdGeCurve3d& curve2, double radius, double& t1, double& t2) {
  return radius > 0 && std::isfinite(radius) && solve({&curve1, &curve2}, {&t1, &t2}, radius, *this);
}
bool OdGeCircArc3d::set(const OdGeCurve3d& curve1, const OdGeCurve3d& curve2, const OdGeCurve3d& curve3, double& t1,
                        double& t2, double& t3) {
  return solve({&curve1, &curve2, &curve3}, {&t1, &t2, &t3}, 0, *this);
}
