#include "geometry/intersect2d.h"

#include <array>

#include "geometry/conic.h"
#include "geometry/planar_shape.h"

namespace {
constexpr double kInfinite = std::numeric_limits<double>::infinity();

struct Finder {
  const PlanarShape &a, &b;
  double tol;
  OdArray<OdGeMeeting2d>& found;
  bool& overlap;

  void add(double ta, double tb, OdGePoint2d p) {
    for (const auto& m : found) {
      if (m.t1 == ta && m.t2 == tb) return;
    }
    found.append({ta, tb, p});
  }

  // Returns an end point of one of the curves if the intersection is there, else the computed point.
  OdGePoint2d pointAt(double ta, double tb, OdGePoint2d computed) const {
    for (int i = 0; i < 2; ++i) {
      if (a.hasEnd(i) && ta == a.endParam(i)) return a.ends[i];
      if (b.hasEnd(i) && tb == b.endParam(i)) return b.ends[i];
    }
    return computed;
  }

  // The curves are within the tolerance of each other while a's parameter is between `from` and `to`, and nearest at t.
  // Adds one intersection if any part of that stretch is within both bounds.
  void settle(double t, double from, double to) {
    OdGePoint2d p = a.evaluate(t);
    double ta = t, tb = b.paramOf(p);
    if (a.admit(ta, tol) && b.admit(tb, tol)) return add(ta, tb, pointAt(ta, tb, p));
    for (int i = 0; i < 2; ++i) {
      if (!a.hasEnd(i)) continue;
      ta = a.endParam(i);
      tb = b.paramOf(a.ends[i]);
      if (within(ta, from, to) && b.admit(tb, tol) && isNear(b, tb, a.ends[i])) return add(ta, tb, a.ends[i]);
    }
    for (int i = 0; i < 2; ++i) {
      if (!b.hasEnd(i)) continue;
      ta = a.paramOf(b.ends[i]);
      tb = b.endParam(i);
      if (within(ta, from, to) && a.admit(ta, tol) && isNear(a, ta, b.ends[i])) return add(ta, tb, b.ends[i]);
    }
  }
  // The parameter of an end can be within the stretch although the point is far from it.
  bool isNear(const PlanarShape& s, double t, OdGePoint2d end) const { return s.evaluate(t).distanceTo(end) <= tol; }
  bool within(double t, double from, double to) const {
    return a.kind == PlanarShape::conic ? conic::withinTurn(t, from, 0) <= to : t >= from && t <= to;
  }

  // Handles two curves on the same line or conic. b covers [from, to] of a's parameter; endAtFrom is the index of b's
  // end at `from`.
  void coincide(double from, double to, int endAtFrom) {
    OdGeVector2d d;
    a.evaluate(std::isfinite(a.lo) ? a.lo : 0, &d, 1);
    double near = tol / d.length(), turn = a.kind == PlanarShape::conic ? Oda2PI : 0;
    if (a.closed || b.closed) {
      overlap = true;
      return;
    }
    for (int k = turn > 0 ? -2 : 0; k <= (turn > 0 ? 2 : 0); ++k) {
      double lo = std::max(a.lo, from + k * turn), hi = std::min(a.hi, to + k * turn);
      if (hi - lo > near)
        overlap = true;
      else if (hi - lo >= -near) {
        int end = lo == a.lo || hi == a.lo ? 0 : 1;  // index of a's end that touches b
        add(a.endParam(end), b.endParam(end == 1 ? endAtFrom : 1 - endAtFrom), a.ends[end]);
      }
    }
  }

  void lines() {
    double la = a.u.length(), lb = b.u.length(), across = a.u.crossProduct(b.u);
    if (la == 0 || lb == 0) return;
    OdGeVector2d between = b.origin - a.origin;
    auto farFrom = [&](const PlanarShape& one, const PlanarShape& other, double length) {
      double most = 0;
      for (int i = 0; i < 2; ++i) {
        most = std::max(
            most, one.hasEnd(i) ? std::abs((one.ends[i] - other.origin).crossProduct(other.u)) / length : kInfinite);
      }
      return most;
    };
    bool parallel = std::abs(across) <= 1e-14 * la * lb;
    double gap = std::abs(between.crossProduct(a.u)) / la;
    if (parallel ? gap <= tol : farFrom(a, b, lb) <= tol || farFrom(b, a, la) <= tol) {
      bool same = a.u.dotProduct(b.u) > 0;
      auto at = [&](int i) { return b.hasEnd(i) ? a.paramOf(b.ends[i]) : (i == 0) == same ? -kInfinite : kInfinite; };
      return coincide(same ? at(0) : at(1), same ? at(1) : at(0), same ? 0 : 1);
    }
    // Almost parallel lines that stay further apart than the tolerance over their own lengths never meet.
    if (parallel || std::abs(across) <= tol * std::min(la, lb)) return;
    double t = between.crossProduct(b.u) / across, reach = tol * lb / std::abs(across);
    if (t + reach < a.lo || t - reach > a.hi) return;
    settle(t, t - reach, t + reach);
  }

  // Settles both symmetric solutions of cos(angle) = value, or the single place where the cosine comes nearest to it.
  // Cosines are given as {1 - cos, 1 + cos} to keep their precision: for the solution itself, and for both limits of
  // the tolerance.
  struct Cosine {
    double below, above;
    double angle() const { return 2 * std::atan2(std::sqrt(std::max(below, 0.0)), std::sqrt(std::max(above, 0.0))); }
  };
  void settleCosine(double middle, Cosine at, Cosine most, Cosine least) {
    if (least.below < 0 || most.above < 0) return;  // out of range: no intersection
    double inner = most.angle(), outer = least.angle(), angle = at.angle();
    if (most.below <= 0) return settle(middle, middle - outer, middle + outer);
    if (least.above <= 0) return settle(middle + OdaPI, middle + inner, middle + Oda2PI - inner);
    settle(middle + angle, middle + inner, middle + outer);
    settle(middle - angle, middle - outer, middle - inner);
  }

  // Intersects conic a with line b. The signed distance from the line is offset + size · cos(t - middle).
  void conicAndLine() {
    double length = b.u.length();
    if (length == 0) return;
    OdGeVector2d normal = b.u.perpVector() / length;
    double offset = (a.origin - b.origin).dotProduct(normal), x = a.u.dotProduct(normal), y = a.v.dotProduct(normal);
    double size = std::hypot(x, y), middle = std::atan2(y, x);
    if (size <= tol) return;
    auto cosine = [&](double distance) {
      return Cosine{(size + offset - distance) / size, (size - offset + distance) / size};
    };
    settleCosine(middle, cosine(0), cosine(tol), cosine(-tol));
  }

  void circles() {
    OdGeVector2d between = b.origin - a.origin;
    double ra = a.u.length(), rb = b.u.length(), distance = between.length();
    if (ra == 0 || rb == 0) return;
    if (distance + std::abs(ra - rb) <= tol) return sameConic();
    if (distance == 0) return;
    auto cosine = [&](double r) {  // cosine of the angle at a's centre for a point at distance r from b's centre
      double scale = 2 * ra * distance;
      return Cosine{(r - distance + ra) * (r + distance - ra) / scale,
                    (distance + ra - r) * (distance + ra + r) / scale};
    };
    settleCosine(a.paramOf(b.origin), cosine(rb), cosine(std::max(rb - tol, 0.0)), cosine(rb + tol));
  }
  void sameConic() {
    bool same = a.u.crossProduct(a.v) * b.u.crossProduct(b.v) > 0;
    double start = a.paramOf(b.ends[0]), extent = b.hi - b.lo;
    start = conic::withinTurn(start, a.lo, 0);
    if (same)
      coincide(start, start + extent, 0);
    else
      coincide(start - extent, start, 1);
  }
};
}

void meet(const PlanarShape& a, const PlanarShape& b, double tol, OdArray<OdGeMeeting2d>& found, bool& overlap,
          const MeetingsSoFar& tell) {
  auto swapped = [&](auto&& find) {
    size_t before = found.size();
    find(b, a);
    for (size_t i = before; i < found.size(); ++i) std::swap(found[i].t1, found[i].t2);
  };
  Finder finder{a, b, tol, found, overlap};
  if (a.kind == PlanarShape::line && b.kind == PlanarShape::line) return finder.lines();
  if (a.kind == PlanarShape::conic && b.kind == PlanarShape::line) return finder.conicAndLine();
  if (a.kind == PlanarShape::line && b.kind == PlanarShape::conic) {
    return swapped([&](auto& x, auto& y) { Finder{x, y, tol, found, overlap}.conicAndLine(); });
  }
  if (a.circular && b.circular) return finder.circles();
  meetFreeform(a, b, tol, found, overlap, tell);
}

void sortMeetings(OdArray<OdGeMeeting2d>& found) {
  std::sort(found.begin(), found.end(),
            [](const auto& x, const auto& y) { return x.t1 != y.t1 ? x.t1 < y.t1 : x.t2 < y.t2; });
}

static bool comesFirst(const PlanarShape& a, const PlanarShape& b) {
  auto key = [](const PlanarShape& s) {
    OdGePoint2d p = s.kind == PlanarShape::nurbs ? s.ends[0] : s.origin;
    return std::array<double, 8>{double(s.kind), p.x, p.y, s.u.x, s.u.y, s.v.x, s.v.y, s.lo};
  };
  return key(a) <= key(b);
}
void meetInOrder(const PlanarShape& a, const PlanarShape& b, double tol, OdArray<OdGeMeeting2d>& found, bool& overlap,
                 const MeetingsSoFar& tell) {
  if (comesFirst(a, b)) return meet(a, b, tol, found, overlap, tell);
  size_t before = found.size();
  meet(b, a, tol, found, overlap, tell);
  for (size_t i = before; i < found.size(); ++i) std::swap(found[i].t1, found[i].t2);
}

void intersect(const OdGeCurve2d& curve1, const OdGeCurve2d& curve2, const OdGeTol& tol, OdArray<OdGeMeeting2d>& found,
               bool* overlap) {
  found.clear();
  bool shared = false;
  PlanarShape a = PlanarShape::of(curve1);
  if (&curve1 == &curve2) {
    if (a.kind == PlanarShape::nurbs) meetItself(a, roundingTolerance(tol.equalPoint(), a, a), found);
  } else {
    PlanarShape b = PlanarShape::of(curve2);
    meetInOrder(a, b, roundingTolerance(tol.equalPoint(), a, b), found, shared);
  }
  sortMeetings(found);
  if (overlap) *overlap = shared;
}
