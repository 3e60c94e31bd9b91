/*
 * Intersects pairs of curves and compares the results with points worked out by hand. The plane
 * cases sit in a table of copied curves and run through OdGeCurveCurveInt2d in both orders, so a
 * result may not depend on which curve comes first. The space cases use OdGeCurveCurveInt3d and
 * intersectWith, and the last test passes one curve as both arguments to count where it meets
 * itself. Expected points are compared by index, so their order along the first curve matters as
 * much as their position.
 */
#include <gtest/gtest.h>

#include "geometry/arc2d.h"
#include "geometry/ellipse2d.h"
#include "geometry/intersect2d.h"
#include "geometry/intersect3d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/nurbs3d.h"

// The end knots are repeated degree + 1 times, so the curve begins on the first point and ends on
// the last. Four points of degree 3 leave one span and give 0 0 0 0 1 1 1 1. There must be more
// points than the degree, or no span is left.
static OdGeNurbCurve2d spline(OdGePoint2dArray points, int degree = 3) {
  OdGeDoubleArray knots(degree + 1, 0);
  int spans = points.length() - degree;
  for (int i = 1; i < spans; ++i) knots.append(i);
  knots.insert(knots.end(), degree + 1, spans);
  return {degree, knots, points};
}
// The turn is in radians and moves both axes together; a is measured along the turned major axis,
// b across it.
static OdGeEllipArc2d ellipse(double x, double y, double a, double b, double turn = 0) {
  OdGeVector2d major(std::cos(turn), std::sin(turn));
  return {{x, y}, major, major.perpVector(), a, b};
}

// Owns copies of its curves, so the table can be filled from temporaries. Where overlap is set,
// expected stays empty: a common stretch is reported by the flag and not by points.
struct Case2d {
  const char* what;
  OdGeCurve2dPtr a, b;
  OdGePoint2dArray expected;  // in order along a
  bool overlap = false;
};
template <class A, class B>
static Case2d meeting(const char* what, const A& a, const B& b, OdGePoint2dArray expected, bool overlap = false) {
  return {what, a.copy(), b.copy(), std::move(expected), overlap};
}

TEST(Intersections, InThePlane) {
  using Seg = OdGeLineSeg2d;
  using Arc = OdGeCircArc2d;
  // s is the coordinate of the unit circle's point at 45 degrees, h its height at x = 0.5. Near
  // 1e6 neighbouring doubles are about 1.2e-10 apart, so the bound of 1e-9 below leaves room for
  // only a few steps of rounding.
  const double s = std::sqrt(0.5), h = std::sqrt(3) / 2, far = 1e6;
  Arc unit({0, 0}, 1), upper({0, 0}, 1, 0, OdaPI), lower({0, 0}, 1, OdaPI, Oda2PI);
  // Some expected points need working out. The ellipse with radii 10 and 5 passes (6, 4), as 0.36
  // + 0.64 = 1; its normal there points along (3, 8), of length sqrt(73), and two units along it
  // lies the centre of the touching circle. The cubic has its cusp at t = 0.5, where both
  // derivatives vanish. The two crossing parabolas are 4t(1 - t) and 1 - 4t(1 - t) with x = 2t,
  // equal at height 0.5, hence x = 1 - s and 1 + s.
  Case2d cases[] = {
      meeting("segments that cross", Seg({0, 0}, {2, 2}), Seg({0, 2}, {2, 0}), {{1, 1}}),
      meeting("too short to meet", Seg({0, 0}, {0.9, 0.9}), Seg({0, 2}, {2, 0}), {}),
      meeting("at right angles, apart", Seg({0, 0}, {2, 0}), Seg({1, 5}, {1, 3}), {}),
      meeting("a radius that ends inside", Seg({0.5, 0}, {0, 0}), unit, {}),
      meeting("one that ends outside", Seg({0, 2}, {0, 3}), unit, {}),
      meeting("a T", Seg({0, 0}, {2, 0}), Seg({1, 0}, {1, 5}), {{1, 0}}),
      meeting("parallel", Seg({0, 0}, {2, 0}), Seg({0, 1}, {2, 1}), {}),
      meeting("end to end on one line", Seg({0, 0}, {2, 0}), Seg({5, 0}, {2, 0}), {{2, 0}}),
      meeting("a common stretch", Seg({0, 0}, {2, 0}), Seg({1, 0}, {3, 0}), {}, true),
      meeting("ray away from the segment", OdGeRay2d({0, 0}, OdGeVector2d(-1, 0)), Seg({1, -1}, {1, 1}), {}),
      meeting("ray towards it", OdGeRay2d({0, 0}, OdGeVector2d(3, 0)), Seg({1, -1}, {1, 1}), {{1, 0}}),
      meeting("line and circle", OdGeLine2d({0, 0}, OdGeVector2d(1, 1)), unit, {{-s, -s}, {s, s}}),
      meeting("tangent line", Seg({-3, 1}, {3, 1}), unit, {{0, 1}}),
      meeting("tangent at the common end", Seg({-3, 1}, {0, 1}), Arc({0, 0}, 1, 0, OdaPI2), {{0, 1}}),
      meeting("half a circle", Seg({0.5, -3}, {0.5, 3}), upper, {{0.5, h}}),
      meeting("a clockwise arc", Seg({0.5, -3}, {0.5, 3}), Arc({1, 0}, {-1, 0}, -1), {{0.5, -h}}),
      meeting("two circles", unit, Arc({1, 0}, 1), {{0.5, h}, {0.5, -h}}),
      meeting("touching circles", unit, Arc({3, 0}, 2), {{1, 0}}),
      meeting("one inside touching", Arc({0, 0}, 3), Arc({0, 1}, 2), {{0, 3}}),
      meeting("apart, and one inside the other", unit, Arc({0.1, 0}, 3), {}),
      meeting("halves of one circle", upper, lower, {{1, 0}, {-1, 0}}),
      meeting("arcs with a common stretch", upper, Arc({0, 0}, 1, 1, 2), {}, true),
      meeting("far away: lines", Seg({far, far}, {far + 2, far + 2}), Seg({far, far + 2}, {far + 2, far}),
              {{far + 1, far + 1}}),
      meeting("far away: tangent", Seg({far - 3, far + 1}, {far + 3, far + 1}), Arc({far, far}, 1), {{far, far + 1}}),
      meeting("far away: circles", Arc({far, far}, 1), Arc({far + 2, far}, 1), {{far + 1, far}}),
      meeting("line and ellipse", Seg({-9, 0}, {9, 0}), ellipse(0, 0, 5, 2), {{-5, 0}, {5, 0}}),
      meeting("mirrored half ellipse", Seg({0, -9}, {0, 9}), OdGeEllipArc2d({0, 0}, {1, 0}, {0, -1}, 5, 2, 0, OdaPI),
              {{0, -2}}),
      meeting("circle round an ellipse", Arc({0, 0}, 5), ellipse(0, 0, 5, 2), {{5, 0}, {-5, 0}}),
      meeting("circle touching an ellipse", Arc({6 + 6 / std::sqrt(73), 4 + 16 / std::sqrt(73)}, 2),
              ellipse(0, 0, 10, 5), {{6, 4}}),
      meeting("crossed ellipses", ellipse(0, 0, 2, 1), ellipse(0, 0, 2, 1, OdaPI2),
              {{2 / std::sqrt(5), 2 / std::sqrt(5)},
               {-2 / std::sqrt(5), 2 / std::sqrt(5)},
               {-2 / std::sqrt(5), -2 / std::sqrt(5)},
               {2 / std::sqrt(5), -2 / std::sqrt(5)}}),
      meeting("the same ellipse", ellipse(1, 1, 2, 1), ellipse(1, 1, 2, 1), {}, true),
      meeting("line over the cusp of a spline", Seg({-5, 0.75}, {5, 0.75}), spline({{0, 0}, {1, 1}, {0, 1}, {1, 0}}),
              {{0.5, 0.75}}),
      meeting("line touching a spline", Seg({-9, 0.5}, {9, 0.5}), spline({{0, 0}, {1, 1}, {2, 0}}, 2), {{1, 0.5}}),
      meeting("splines", spline({{0, 0}, {1, 2}, {2, 0}}, 2), spline({{0, 1}, {1, -1}, {2, 1}}, 2),
              {{1 - s, 0.5}, {1 + s, 0.5}}),
      meeting("splines that touch", spline({{0, 0}, {1, 2}, {2, 0}}, 2), spline({{0, 2}, {1, 0}, {2, 2}}, 2), {{1, 1}}),
      meeting("nothing at all", Seg({0, 0}, {0, 0}), unit, {}),
      meeting("empty spline", OdGeNurbCurve2d(), unit, {}),
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    OdGeCurveCurveInt2d found(*c.a, *c.b), back(*c.b, *c.a);
    EXPECT_EQ(found.isOverlapping(), c.overlap);
    // The counts are asserted because the loop below indexes expected by the found points; a
    // mismatch ends the whole test, not just this case.
    ASSERT_EQ(found.numIntPoints(), int(c.expected.size()));
    ASSERT_EQ(back.numIntPoints(), int(c.expected.size()));
    for (int i = 0; i < found.numIntPoints(); ++i) {
      double t1, t2;
      found.getIntParams(i, t1, t2);
      EXPECT_LE(found.intPoint(i).distanceTo(c.expected[i]), 1e-9);
      // Each parameter belongs to its own curve, t1 to a and t2 to b, and has to lead back to the
      // same point.
      EXPECT_LE(c.a->evalPoint(t1).distanceTo(c.expected[i]), 1e-7);
      EXPECT_LE(c.b->evalPoint(t2).distanceTo(c.expected[i]), 1e-7);
      // Compared with == on purpose, as swapping the curves may not change even the last bit. The
      // points are searched for because their order can differ: along the line (-5, 0) comes
      // before (5, 0), along the ellipse it is the other way round.
      bool sameDigits = false;  // whichever curve comes first
      for (int k = 0; k < back.numIntPoints(); ++k) {
        sameDigits |= back.intPoint(k).x == found.intPoint(i).x && back.intPoint(k).y == found.intPoint(i).y;
      }
      EXPECT_TRUE(sameDigits);
    }
  }
}

// FILLET counts them to tell a tangent arc from one that is cut.
TEST(Intersections, TouchingWithinToleranceIsOnePoint) {
  OdGeCircArc3d circle({0, 0, 0}, OdGeVector3d::kZAxis, 10);
  // The line runs 5e-6 below the top of the circle and so cuts it at x = -0.01 and x = 0.01. A
  // tolerance of 1e-5 covers that depth and makes it one touching point; the default one is finer
  // and keeps both.
  OdGeLineSeg3d almost({-5, 10 - 5e-6, 0}, OdGePoint3d(5, 10 - 5e-6, 0));
  OdGePoint3d p1, p2;
  int count = 0;
  EXPECT_TRUE(circle.intersectWith(almost, count, p1, p2, OdGeTol(1e-5)));
  EXPECT_EQ(count, 1);
  EXPECT_TRUE(circle.intersectWith(almost, count, p1, p2));
  EXPECT_EQ(count, 2);
}

TEST(Intersections, InSpace) {
  // The two circles share their centre and radius but lie in the xy and yz planes, so they can
  // meet only on the y axis.
  OdGeCircArc3d flat({0, 0, 0}, OdGeVector3d::kZAxis, 5), upright({0, 0, 0}, OdGeVector3d::kXAxis, 5);
  // 3, 4 lies exactly on the circle of radius 5, while 3, 4.1 is 5.08 from its centre and misses
  // by 0.08.
  OdGeLineSeg3d through({3, 4, -1}, OdGePoint3d(3, 4, 1)), beside({3, 4.1, -1}, OdGePoint3d(3, 4.1, 1));
  OdGeNurbCurve3d twisted({{0, 0, 0}, {1, 2, 1}, {3, 1, 3}, {4, 4, 2}}, {}, {});
  // The ends of the chord are taken from the spline itself, so both are sure to be common points,
  // found in the order of the spline's parameter.
  OdGeLineSeg3d chord(twisted.evalPoint(1), twisted.evalPoint(3));
  // Shares the fit point (1, 2, 1) with the first spline, and both curves pass through their fit
  // points.
  OdGeNurbCurve3d other({{1, 2, 5}, {1, 2, 1}, {-3, 4, -2}}, {}, {});
  struct {
    // References only: the curves have to outlive the table, which the named ones above do.
    const OdGeCurve3d &a, &b;
    OdGePoint3dArray expected;
  } cases[] = {
      {flat, upright, {{0, 5, 0}, {0, -5, 0}}},
      {flat, through, {{3, 4, 0}}},
      {flat, beside, {}},
      {twisted, chord, {twisted.evalPoint(1), twisted.evalPoint(3)}},
      {twisted, other, {{1, 2, 1}}},
  };
  for (auto& c : cases) {
    OdGeCurveCurveInt3d found(c.a, c.b);
    // These cases have no names, so a failure prints the index in the table.
    ASSERT_EQ(found.numIntPoints(), int(c.expected.size())) << &c - cases;
    for (int i = 0; i < found.numIntPoints(); ++i) EXPECT_EQ(found.intPoint(i), c.expected[i]);
  }
  OdGePoint3d p;
  // Seen from above the lines cross at the origin, but one runs 1 higher.
  EXPECT_FALSE(
      OdGeLine3d({0, 0, 0}, OdGeVector3d::kXAxis).intersectWith(OdGeLine3d({0, 0, 1}, OdGeVector3d::kYAxis), p))
      << "skew";
}

// REGION tells a figure of eight from a plain loop by these counts.
TEST(Intersections, OfACurveWithItself) {
  // A place where the curve meets itself counts twice, once for each time the curve passes it. The
  // joint of a closed curve is such a place, so a plain closed loop gives 2, while corners between
  // neighbouring edges give nothing.
  auto count = [](const OdGeCurve3d& c) { return OdGeCurveCurveInt3d(c, c).numIntPoints(); };
  // The first and third edges of eight cross at (2, 2). That gives 2 while it is open and 4 once
  // the joint at (0, 0) is added.
  OdGePoint3dArray square{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}},
      eight{{0, 0, 0}, {4, 4, 0}, {4, 0, 0}, {0, 4, 0}};
  EXPECT_EQ(count(OdGeLineSeg3d({0, 0, 0}, OdGePoint3d(1, 0, 0))), 0);
  EXPECT_EQ(count(OdGePolyline3d(square)), 0) << "open";
  EXPECT_EQ(count(OdGePolyline3d(square, true)), 2);
  EXPECT_EQ(count(OdGePolyline3d(square, {1, 1, 1, 1}, OdGeVector3d::kZAxis, true)), 2) << "round corners outside";
  EXPECT_EQ(count(OdGePolyline3d(eight)), 2) << "crosses once";
  EXPECT_EQ(count(OdGePolyline3d(eight, true)), 4);

  OdGeNurbCurve3d wave({{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}}, {}, {});
  // Begins at (0, 0) and ends at (1, 0), so its 2 comes from the crossing alone and not from a
  // joint.
  OdGeNurbCurve3d loop(3, OdGeKnotVector({0, 0, 0, 0, 1, 1, 1, 1}), {{0, 0, 0}, {5, 4, 0}, {-4, 4, 0}, {1, 0, 0}});
  EXPECT_EQ(count(wave), 0);
  EXPECT_EQ(count(loop), 2);
  // Closing adds a stretch from (3, 1) back to (0, 0). It crosses the middle of the wave, which
  // together with the new joint makes 4.
  wave.makeClosed();
  EXPECT_EQ(count(wave), 4) << "the way back crosses it";
  OdGeNurbCurve3d ring({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}, {}, {});
  ring.makeClosed();
  EXPECT_EQ(count(ring), 2);
  OdGeNurbCurve3d figure({{0, 0, 0}, {4, 4, 0}, {6, 2, 0}, {4, 0, 0}, {0, 4, 0}, {-2, 2, 0}}, {}, {});
  figure.makeClosed();
  EXPECT_EQ(count(figure), 4);
}
