/*
 * Finds where curves meet in space by projecting them onto a plane, intersecting the flat shapes
 * there and keeping the results whose points on both curves are also close in space. Without a
 * common plane, an oblique view is chosen and each flat result is first moved to the nearest
 * approach in space. Composite curves are split into pieces, paired by their boxes, and the piece
 * parameters are converted to those of the whole curve. One constructor does the work: it takes
 * the path for one curve or for two, drops the points if interrupted, then sorts and removes
 * duplicates.
 */
#include "geometry/intersect3d.h"

#include "core/cancellation.h"
#include "geometry/interrupt_poll.h"
#include "geometry/projected_curve.h"
#include "geometry/tolerances.h"

namespace {
using Common = OdGeCurveCurveInt3d::Common;

// Null means that the curve is handled whole, and callers use it as that flag. The cast rests on
// the type tag alone, so a type may be added here only if its class derives from
// OdGeCompositeCurve3d.
const OdGeCompositeCurve3d* asComposite(const OdGeCurve3d& curve) {
  bool composite = curve.type() == OdGeType::compositeCurve || curve.type() == OdGeType::polyline;
  return composite ? static_cast<const OdGeCompositeCurve3d*>(&curve) : nullptr;
}

// A projection plane for curves without a common plane, in which neither is seen edge-on. The directions are oblique,
// so that axis-parallel lines of a drawing don't coincide in the view.
OdGePlane goodView(const OdGeCurve3d& a, const OdGeCurve3d& b) {
  // The vectors have about unit length, so the values that clearness derives from them can be
  // compared between views.
  static const OdGeVector3d views[] = {{0.31, 0.52, 0.795},  {-0.57, 0.23, 0.788}, {0.67, -0.61, 0.423},
                                       {0.83, 0.41, -0.378}, {0.12, 0.93, -0.347}, {-0.47, -0.33, 0.819}};
  OdGePlane planeA, planeB;
  // A line lies in many planes, so a plane reported for it would say nothing about the view. It is
  // rated by its direction instead.
  bool flatA = !a.isLinear() && a.isPlanar(planeA), flatB = !b.isLinear() && b.isPlanar(planeB);
  // From 0, seen edge-on or as a point, to about 1, seen at full size: the cosine between view and
  // plane normal, or the sine between view and line. Curves that are neither flat nor straight
  // count as 1.
  auto clearness = [](const OdGeCurve3d& curve, bool flat, const OdGePlane& plane, const OdGeVector3d& view) {
    if (flat) return std::abs(plane.normal().dotProduct(view));
    return curve.isLinear() ? curve.firstDeriv(0).normal().crossProduct(view).length() : 1;
  };
  const OdGeVector3d* best = views;
  double most = -1;
  for (const auto& view : views) {
    // A view is as good as its worse curve. With ratings of 0.9 and 0.1 it loses to a view with
    // 0.4 and 0.5.
    double worse = std::min(clearness(a, flatA, planeA, view), clearness(b, flatB, planeB, view));
    if (worse > most) {
      most = worse;
      best = &view;
    }
  }
  OdGePoint3d base;
  if (!a.hasStartPoint(base)) b.hasStartPoint(base);
  return {base, *best};
}

// Moves an intersection in the projection to the parameters where the curves are nearest in space.
void descend(const OdGeCurve3d& a, const OdGeCurve3d& b, double& s, double& t) {
  // Each step treats both curves as their tangents and solves for the nearest points of these two
  // lines. For straight lines the first step arrives: from s = 0 on (s, 0, 0) and t = 3 on (1, t,
  // 2) it gives s = 1, t = 0.
  for (int i = 0; i < 20; ++i) {
    OdGeVector3d da, db, gap = a.evaluate(s, 1, &da) - b.evaluate(t, 1, &db);
    double aa = da.lengthSqrd(), bb = db.lengthSqrd(), ab = da.dotProduct(db), det = aa * bb - ab * ab;
    // The tangents are parallel or one derivative is zero, so no single nearest pair exists. The
    // parameters stay as they are.
    if (det <= 1e-20 * aa * bb) return;
    double ga = gap.dotProduct(da), gb = gap.dotProduct(db);
    double ds = (ga * bb - gb * ab) / det, dt = (ga * ab - gb * aa) / det;
    double nextS = a.getInterval().clamp(s - ds), nextT = b.getInterval().clamp(t - dt);
    // Exact equality is also reached when clamping holds both parameters at the ends of their
    // ranges. Otherwise the loop stops after 20 steps.
    bool settled = nextS == s && nextT == t;
    s = nextS;
    t = nextT;
    if (settled) return;
  }
}

// The descent can end on either side of the seam of a closed curve. Moving the upper bound to the
// lower gives both results the same parameters, so that sortOnce can merge them.
void approach(const OdGeCurve3d& a, const OdGeCurve3d& b, double& s, double& t) {
  descend(a, b, s, t);
  auto atSeam = [](const OdGeCurve3d& curve, double& param) {
    OdGeInterval range = curve.getInterval();
    if (param == range.upperBound() && curve.isClosed()) param = range.lowerBound();
  };
  atSeam(a, s);
  atSeam(b, t);
}

// Some point on the curve, to place a plane or judge the size of coordinates. Parameter 0 serves
// curves that have neither end.
OdGePoint3d placeOf(const OdGeCurve3d& curve) {
  OdGePoint3d end;
  return curve.hasStartPoint(end) || curve.hasEndPoint(end) ? end : curve.evalPoint(0);
}

// Far from the origin, rounding exceeds a small fixed tolerance. At a coordinate of 1e9 the second
// term is about 1.8e-6 and replaces a tolerance of 1e-6.
double tolerance(const OdGeTol& tol, const OdGePoint3d& p) {
  double largest = std::max({std::abs(p.x), std::abs(p.y), std::abs(p.z)});
  return std::max(tol.equalPoint(), 8 * std::numeric_limits<double>::epsilon() * largest);
}

// Sorts and removes duplicates: an intersection at a joint is found from both adjacent pieces, and two intersections in
// the projection may lead to the same one in space.
void sortOnce(OdArray<Common>& points, const OdGeCurve3d& a, const OdGeCurve3d& b) {
  // Compares exactly, since an order with a tolerance would not be transitive, which std::sort
  // requires.
  std::sort(points.begin(), points.end(),
            [](const Common& a, const Common& b) { return a.t1 != b.t1 ? a.t1 < b.t1 : a.t2 < b.t2; });
  // Relative to the start of the range, since knots may begin at large values.
  const auto near = [](const OdGeCurve3d& curve, double t, double known) {
    // With a range that starts at 1000000 and a known value of 1000000.5, the allowed difference
    // is 1e-7. Measured from zero it would be 0.1 and merge separate points.
    const double start = curve.getInterval().lowerBound(), from = std::isfinite(start) ? start : 0;
    return std::abs(t - known) <= 1e-7 * std::max(1.0, std::abs(known - from));
  };
  auto end = points.begin();
  for (const Common& c : points) {
    // Steps back over kept points with the same t1 but another t2. After (1, 5) and (1, 7), a
    // point (1 + 1e-9, 5) passes the second, meets the first and is dropped. Kept points are
    // written in place, at or before the one being read.
    auto known = end;
    while (known != points.begin() && near(a, c.t1, known[-1].t1) && !near(b, c.t2, known[-1].t2)) --known;
    if (known == points.begin() || !near(a, c.t1, known[-1].t1)) *end++ = c;
  }
  points.erase(end, points.end());
}

void meetSingle(const OdGeCurve3d& a, const OdGeCurve3d& b, const OdGeVector3d& normal, const OdGeTol& tol,
                const MeetingsSoFar& look, OdArray<Common>& out) {
  OdGePlane plane;
  // Stays true for a normal given by the caller, which skips the descent. The distance test at the
  // end still drops points if the curves aren't in one plane.
  bool coplanar = true;
  if (!normal.isZeroLength()) {
    plane.set(placeOf(a), normal);
  } else if (!a.isCoplanarWith(b, plane, tol)) {
    plane = goodView(a, b);
    coplanar = false;
  }
  if (plane.normal().isZeroLength()) return;
  ProjectedCurve projectedA(a, plane), projectedB(b, plane);
  OdArray<OdGeMeeting2d> found;
  bool overlap = false;
  double near = roundingTolerance(tolerance(tol, plane.pointOnPlane()), projectedA.shape, projectedB.shape);
  meet(projectedA.shape, projectedB.shape, near, found, overlap, look);
  for (auto& m : found) {
    // In a view, curves may cross while one passes above the other. After the descent the gap in
    // space remains, say 5, and the distance test removes the point.
    if (!coplanar) approach(a, b, m.t1, m.t2);
    OdGePoint3d p = a.evalPoint(m.t1);
    // Curves that touch may be matched anywhere within the tolerance.
    if (p.distanceTo(b.evalPoint(m.t2)) <= 2 * near) out.append({m.t1, m.t2, p});
  }
}

// Calls visit for each pair of pieces whose boxes touch (sweep along the X axis).
template <class Visit>
void eachNearPair(const OdArray<OdGeExtents3d>& first, const OdArray<OdGeExtents3d>& second, double tol,
                  const Visit& visit) {
  // Sorts indices and not boxes, so that visit receives the original piece numbers.
  auto byStart = [](const OdArray<OdGeExtents3d>& boxes) {
    std::vector<int> order(boxes.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = int(i);
    std::sort(order.begin(), order.end(), [&](int i, int k) { return boxes[i].minPoint.x < boxes[k].minPoint.x; });
    return order;
  };
  auto touch = [tol](const OdGeExtents3d& a, const OdGeExtents3d& b) {
    return a.minPoint.x <= b.maxPoint.x + tol && b.minPoint.x <= a.maxPoint.x + tol &&
           a.minPoint.y <= b.maxPoint.y + tol && b.minPoint.y <= a.maxPoint.y + tol &&
           a.minPoint.z <= b.maxPoint.z + tol && b.minPoint.z <= a.maxPoint.z + tol;
  };
  std::vector<int> order = byStart(second);
  double widest = 0;
  for (const auto& box : second) widest = std::max(widest, box.maxPoint.x - box.minPoint.x);
  for (size_t i = 0; i < first.size(); ++i) {
    // A box that starts before `from` ends before the current one, even if it is the widest. With
    // a widest box of 3, no tolerance and a current box from 10 to 12, the search covers starts
    // from 7 to 12.
    double from = first[i].minPoint.x - widest - tol, to = first[i].maxPoint.x + tol;
    auto at =
        std::lower_bound(order.begin(), order.end(), from, [&](int k, double x) { return second[k].minPoint.x < x; });
    for (; at != order.end() && second[*at].minPoint.x <= to; ++at) {
      if (touch(first[i], second[*at])) visit(int(i), *at);
    }
  }
}
OdArray<OdGeExtents3d> boxesOf(const OdGeCurve3d& curve) {
  // Pieces without valid extents get a huge box so that they aren't skipped. The value is finite,
  // and so is the width of 2e300 computed from it.
  constexpr double far = 1e300;
  OdArray<OdGeExtents3d> boxes;
  auto add = [&](const OdGeCurve3d& piece) {
    OdGeExtents3d box = piece.extents();
    boxes.append(box.isValid() ? box : OdGeExtents3d({-far, -far, -far}, {far, far, far}));
  };
  if (auto composite = asComposite(curve)) {
    for (int i = 0; i < composite->numPieces(); ++i) add(composite->piece(i));
  } else {
    add(curve);
  }
  return boxes;
}

void meetCurves(const OdGeCurve3d& a, const OdGeCurve3d& b, const OdGeVector3d& normal, const OdGeTol& tol,
                const MeetingsSoFar& look, OdArray<Common>& out) {
  auto compositeA = asComposite(a), compositeB = asComposite(b);
  if (!compositeA && !compositeB) return meetSingle(a, b, normal, tol, look, out);
  // A curve that isn't composite has one box, with index 0, and keeps its own parameter.
  auto global = [](const OdGeCompositeCurve3d* whole, int i, double t) {
    return whole ? whole->localToGlobalParam(i, t) : t;
  };
  OdArray<Common> found;
  double margin = tolerance(tol, a.extents().maxPoint);
  eachNearPair(boxesOf(a), boxesOf(b), margin, [&](int i, int k) {
    // Holds parameters local to one pair of pieces, so it is emptied for each pair and converted
    // before it goes to `out`.
    found.clear();
    look(out.size());
    meetSingle(compositeA ? compositeA->piece(i) : a, compositeB ? compositeB->piece(k) : b, normal, tol, look, found);
    for (const auto& c : found) out.append({global(compositeA, i, c.t1), global(compositeB, k, c.t2), c.point});
  });
}

// Whether two consecutive segments meet only at their common corner.
bool leadsOn(const OdGeCurve3d& piece, const OdGeCurve3d& next) {
  if (piece.type() != OdGeType::lineSeg || next.type() != OdGeType::lineSeg) return false;
  const auto &a = static_cast<const OdGeLineSeg3d&>(piece), &b = static_cast<const OdGeLineSeg3d&>(next);
  // Straight segments that turn by at most 90 degrees move apart from the corner. A sharper turn
  // goes through the full test, since the second may run back along the first.
  return a.endPoint() == b.startPoint() && a.direction().dotProduct(b.direction()) >= 0;
}

void meetItself(const OdGeCurve3d& curve, const OdGeTol& tol, const MeetingsSoFar& look, OdArray<Common>& out) {
  auto addBothWays = [&](double s, double t, const OdGePoint3d& p) {
    out.append({s, t, p});
    out.append({t, s, p});
  };
  // The planar search already lists each result both ways, so this branch appends directly and not
  // through addBothWays.
  if (curve.type() == OdGeType::nurbCurve) {
    OdGePlane plane;
    bool planar = curve.isPlanar(plane, tol);
    if (!planar) plane = goodView(curve, curve);
    if (plane.normal().isZeroLength()) return;
    ProjectedCurve projected(curve, plane);
    OdArray<OdGeMeeting2d> found;
    ::meetItself(projected.shape, roundingTolerance(tol.equalPoint(), projected.shape, projected.shape), found, look);
    for (auto& m : found) {
      // Uses descend and not approach: moving the end to the start would make both parameters of
      // the seam equal, and the test below would drop it. That test also removes results whose
      // parameters have run together.
      if (!planar) descend(curve, curve, m.t1, m.t2);
      OdGePoint3d p = curve.evalPoint(m.t1);
      if (m.t1 != m.t2 && p.distanceTo(curve.evalPoint(m.t2)) <= 2 * tolerance(tol, p)) out.append({m.t1, m.t2, p});
    }
    return;
  }
  auto composite = asComposite(curve);
  if (!composite) return;
  int n = composite->numPieces();
  bool closed = curve.isClosed(tol);
  std::vector<double> starts{0};  // distance along the whole curve to the start of each piece
  // Gives n + 1 entries, so that starts[piece + 1] exists for the last piece too.
  for (int i = 0; i < n; ++i) starts.push_back(starts.back() + composite->piece(i).length());
  OdArray<Common> found;
  OdArray<OdGeExtents3d> boxes = boxesOf(curve);
  eachNearPair(boxes, boxes, tolerance(tol, curve.extents().maxPoint), [&](int i, int k) {
    // Both lists are the same, so each pair of different pieces arrives in both orders and one is
    // enough.
    if (k < i || (k == i + 1 && leadsOn(composite->piece(i), composite->piece(k)))) return;
    found.clear();
    look(out.size());
    if (k == i) {
      meetItself(composite->piece(i), tol, look, found);
    } else {
      meetSingle(composite->piece(i), composite->piece(k), OdGeVector3d::kIdentity, tol, look, found);
    }
    for (const auto& c : found) {
      double s = composite->localToGlobalParam(i, c.t1), t = composite->localToGlobalParam(k, c.t2);
      // Neighbours may be separated by pieces without length, so compare distances along the curve.
      const auto placeOf = [&](int piece, double param) {
        // Relies on piece i covering the global parameters i to i + 1. With lengths 2, 0 and 3 the
        // starts are 0, 2, 2, 5: the end of piece 0 and the start of piece 2 are both at 2, hence
        // a joint.
        return std::lerp(starts[piece], starts[piece + 1], param - piece);
      };
      const double apart = std::abs(placeOf(k, t) - placeOf(i, s)), slack = pointToleranceAt(c.point);
      // In a closed curve, points a whole length apart are its start and end. They are skipped
      // here and added once after the loop.
      const bool joint = apart <= slack || (closed && apart >= starts.back() - slack);
      if (!joint) addBothWays(s, t, c.point);
    }
  });
  if (closed && n > 0) addBothWays(0, n, curve.evalPoint(0));
}
}

OdGeCurveCurveInt3d::OdGeCurveCurveInt3d(const OdGeCurve3d& curve1, const OdGeCurve3d& curve2,
                                         const OdGeVector3d& planeNormal)
    : OdGeCurveCurveInt3d(curve1, curve2, planeNormal, toleranceAt(placeOf(curve1))) {}
OdGeCurveCurveInt3d::OdGeCurveCurveInt3d(const OdGeCurve3d& curve1, const OdGeCurve3d& curve2,
                                         const OdGeVector3d& planeNormal, const OdGeTol& tol) {
  throwIfCancelled();
  InterruptPoll poll(nullptr);
  const MeetingsSoFar look = [&](size_t) { poll(); };
  try {
    // Compares addresses. Two separate curves with equal geometry take the other path, as curves
    // with a common stretch.
    if (&curve1 == &curve2)
      meetItself(curve1, tol, look, points_);
    else
      meetCurves(curve1, curve2, planeNormal, tol, look, points_);
  } catch (const Interrupted&) {
    // An interrupted search has seen part of the pairs, so its points are dropped and not passed
    // off as complete.
    points_.clear();
  }
  sortOnce(points_, curve1, curve2);
}
