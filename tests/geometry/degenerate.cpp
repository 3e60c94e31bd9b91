/*
 * Sends 25 curves, 24 of them broken in size, numbers or structure, through queries, changes and
 * pairwise intersections, and passes if the calls return without throwing and in time. One array
 * holds the curves, and the outer loop takes each in turn, also as a spline made from it. The
 * results of the calls are ignored.
 */
#include <gtest/gtest.h>

#include <ctime>

#include "geometry/intersect3d.h"
#include "geometry/nurbs3d.h"

// Drawings hold curves without size and numbers that are none. Nothing may throw, loop or read where nothing is.
TEST(Degenerate, CurvesWithoutSizeOrSense) {
  constexpr double nan = std::numeric_limits<double>::quiet_NaN(), inf = std::numeric_limits<double>::infinity();
  using P = OdGePoint3d;
  const OdGeVector3d zero, up = OdGeVector3d::kZAxis, x = OdGeVector3d::kXAxis, y = OdGeVector3d::kYAxis;
  const OdGeKnotVector knots({0, 0, 0, 0, 1, 1, 1, 1});
  OdArray<OdGeCurve3dPtr> curves;
  // The arguments are temporaries that end with the statement, so the array keeps copies.
  auto add = [&](const OdGeCurve3d& curve) { curves.append(curve.copy()); };
  add(OdGeLineSeg3d(P(1, 1, 1), P(1, 1, 1)));
  add(OdGeLineSeg3d(P(1, nan, 1), P(1, 1, 1)));
  add(OdGeLineSeg3d(P(1, 0, 1), P(inf, 1, 1)));
  add(OdGeLine3d(P(1, 1, 1), zero));
  // 1e-320 is not zero, but its square underflows to zero, so a length found from squares gives
  // nothing to divide by.
  add(OdGeRay3d(P(1, 1, 1), OdGeVector3d(1e-320, 0, 0)));
  add(OdGeCircArc3d(P(1, 1, 1), zero, 5));
  add(OdGeCircArc3d(P(1, 1, 1), up, 0));
  add(OdGeCircArc3d(P(1, 1, 1), up, x, nan, nan, 1));
  add(OdGeCircArc3d(P(1, 1, 1), up, x, 1e300, -inf, inf));
  add(OdGeCircArc3d::fromBulge(P(0, 0, 0), P(1, 0, 0), 0, up));
  add(OdGeEllipArc3d(P(0, 0, 0), x, y, 3, 0));
  add(OdGeEllipArc3d(P(0, 0, 0), x, x, 3, 1));
  add(OdGeEllipArc3d(P(0, 0, 0), x, y, nan, 1));
  add(OdGeNurbCurve3d());
  add(OdGeNurbCurve3d(3, OdGeKnotVector({1, 1, 1, 1, 1, 1, 1, 1}), {{0, 0, 0}, {1, 0, 0}, {2, 3, 0}, {4, 4, 4}}));
  // A cubic with 8 knots needs 8 - 3 - 1 = 4 control points; here are two.
  add(OdGeNurbCurve3d(3, knots, {{0, 0, 0}, {1, 0, 0}}));
  add(OdGeNurbCurve3d(1, OdGeKnotVector({9, 0, 5, 2, 1, 7}), {{0, 0, 0}, {1, 0, 0}, {2, 3, 0}, {4, 4, 4}}));
  add(OdGeNurbCurve3d(3, knots, {{1, 1, 1}, {1, 1, 1}, {1, 1, 1}, {1, 1, 1}}));
  add(OdGeNurbCurve3d(3, knots, {{1, 1, 1}, {1, nan, 1}, {inf, 1, 1}, {2, 1, 1}}));
  // At the end of the range only the last weight counts, and it is 0, so the rational point there
  // divides by zero.
  add(OdGeNurbCurve3d(3, knots, {{0, 0, 0}, {1, 2, 0}, {2, 3, 0}, {4, 4, 4}}, {1, -1, 1, 0}));
  add(OdGeNurbCurve3d(3, knots, {{0, 0, 0}, {1, 5, 0}, {4, 4, 0}, {8, 0, 0}}, {1, 2, 3, -1e308}));
  add(OdGePolyline3d());
  add(OdGePolyline3d({{1, 1, 1}}, true));
  add(OdGePolyline3d({{1, 1, 1}, {1, 1, 1}, {1, nan, 1}, {5, 5, 5}}, {1, 1, nan, 1e300}, up, true));
  add(OdGeCircArc3d(P(1, 1, 1), up, 5));  // and a sound one to meet them

  auto start = std::clock();
  // The second matrix shrinks a curve to one point, so even the sound circle loses its size.
  const OdGeMatrix3d flat = OdGeMatrix3d::projection(OdGePlane(), up), nothing = OdGeMatrix3d::scaling(0);
  for (const auto& curve : curves) {
    OdGeInterval range = curve->getInterval();
    OdGePoint3dArray points;
    OdArray<OdGeCurve3dPtr> offsets;
    OdGePlane plane;
    // A full circle gives a parameter of about 2.09, a third of its turn; a curve without bounds
    // gets 0.5.
    double t = range.isBounded() ? range.lowerBound() + range.length() / 3 : 0.5;
    for (const P& p : {P(1, 1, 1), P(3, -4, 0), P(nan, 0, 0), P(inf, 0, 0)}) {
      curve->closestPointTo(p);
      curve->paramOf(p);
      curve->isOn(p);
    }
    curve->length();
    curve->paramAtLength(t, 1);
    curve->paramAtLength(t, -1);
    curve->extents();
    curve->isClosed();
    curve->isDegenerate();
    curve->isPlanar(plane);
    curve->trimmed(t, t);
    curve->trimmed(t, 0);
    curve->getSamplePoints(5, points);
    if (range.isBounded()) curve->getSamplePoints(range.lowerBound(), range.upperBound(), 0.01, points);
    curve->transformed(flat);
    curve->transformed(nothing);
    curve->orthoProject(plane);
    curve->project(plane, zero);
    curve->getTrimmedOffset(1, up, offsets);
    curve->getTrimmedOffset(1, zero, offsets);
    OdGeNurbCurve3d spline = OdGeNurbCurve3d::fromCurve(*curve);
    spline.insertKnot(t);
    spline.elevateDegree(5);
    spline.makeClosed();
    spline.makeOpen();
    spline.joinWith(spline);
    // This makes 625 ordered pairs, a curve with itself among them.
    for (const auto& other : curves) {
      OdGeCurveCurveInt3d(*curve, *other);
      OdGeCurveCurveInt3d(*curve, *other, up);
      double t1 = 0, t2 = 0;
      OdGeCircArc3d circle;
      circle.set(*curve, *other, 2, t1, t2);
    }
    // This changes the stored curve, so it comes last, and the curves after it meet it reversed.
    curve->reverseParam();
  }
  EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC);
}
