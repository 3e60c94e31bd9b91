/*
 * Checks that operations on spline curves change only what they should. Raising the degree,
 * inserting knots and converting arcs must keep the shape; fitting must pass through its points or
 * stay within a tolerance; closing, opening and joining must leave the existing stretch alone. The
 * last tests cover numeric trouble: hairpins, knots that begin at huge values, and weights that
 * send a curve to infinity. Where a whole curve is compared, this is done by sampling or by
 * length, as the same shape can have different control points.
 */
#include <gtest/gtest.h>

#include "geometry/intersect3d.h"
#include "geometry/measure.h"
#include "geometry/nurbs3d.h"

// Serves both as control points, which a curve need not touch, and as fit points, which it passes
// through.
static const OdGePoint3dArray kPoints{{0, 0, 0}, {3, 4, 1}, {6, 1, 2}, {9, 5, 0}, {12, 0, 1}};

// Compares 41 points at equal fractions of both ranges. This asks for more than the same shape:
// the curves have to run along it at the same pace, though their ranges may differ.
static void expectSameShape(const OdGeCurve3d& a, const OdGeCurve3d& b) {
  OdGeInterval from = a.getInterval(), to = b.getInterval();
  for (int i = 0; i <= 40; ++i) {
    OdGePoint3d p = a.evalPoint(from.lowerBound() + from.length() * i / 40);
    EXPECT_LE(p.distanceTo(b.evalPoint(to.lowerBound() + to.length() * i / 40)), 1e-11);
  }
}

TEST(Nurbs, RefiningKeepsTheShape) {
  OdGeDoubleArray weights{1, 2, 0.5, 1, 3};
  OdGeNurbCurve3d plain(3, OdGeKnotVector({0, 0, 0, 0, 1, 2, 2, 2, 2}), kPoints);
  OdGeNurbCurve3d rational(3, OdGeKnotVector({0, 0, 0, 0, 1, 2, 2, 2, 2}), kPoints, weights);
  // Its end knots are not repeated, so with degree 2 and five points only the range from 2 to 5 is
  // usable and the curve does not begin on its first control point. Knots therefore have to be
  // placed relative to the lower bound.
  OdGeNurbCurve3d floating(2, OdGeKnotVector({0, 1, 2, 3, 4, 5, 6, 7}), kPoints, true);
  for (const auto& curve : {plain, rational, floating}) {
    OdGeNurbCurve3d changed = curve;
    double inside = curve.getInterval().lowerBound() + 0.4;
    ASSERT_TRUE(changed.insertKnot(inside, 2));
    // A knot put in twice adds two control points.
    EXPECT_EQ(changed.numControlPoints(), curve.numControlPoints() + 2);
    expectSameShape(curve, changed);
    changed = curve;
    ASSERT_TRUE(changed.elevateDegree(7));
    EXPECT_EQ(changed.degree(), 7);
    expectSameShape(curve, changed);
    // The curve has degree 7 by now. 26 is more than is accepted, and 3 would mean lowering it.
    EXPECT_FALSE(changed.elevateDegree(26));
    EXPECT_FALSE(changed.elevateDegree(3));
    // A knot may be repeated at most as often as the degree, here 7 times, and must lie within the
    // range.
    EXPECT_FALSE(changed.insertKnot(inside, 8)) << "would come apart";
    EXPECT_FALSE(changed.insertKnot(-1));
  }
}

TEST(Nurbs, ConversionsAreExact) {
  // Part of an ellipse with turned axes, a full circle in an upright plane, and a flat ellipse far
  // from the origin whose angles 6 to 7 pass the full turn at 6.28.
  OdGeEllipArc3d arcs[] = {{{1, 2, 3}, {1, 1, 0}, {1, -1, 0}, 5, 2, 0.5, 5.9},
                           {{1, 2, 3}, {1, 0, 0}, {0, 0, 1}, 5, 5, 0, Oda2PI},
                           {{1e6, 2, 3}, {1, 0, 0}, {0, 1, 0}, 5, 1, 6, 7}};
  for (const auto& arc : arcs) {
    OdGeNurbCurve3d spline(arc);
    EXPECT_NEAR(spline.length(), arc.length(), 1e-9);
    EXPECT_EQ(spline.isClosed(), arc.isClosed());
    for (int i = 0; i <= 20; ++i) {
      // The spline takes over the angles of the arc as its range. Its points have to lie on the
      // arc, but not at exactly the same angle.
      EXPECT_TRUE(arc.isOn(spline.evalPoint(arc.startAng() + (arc.endAng() - arc.startAng()) * i / 20)));
    }
  }
  // The bulge of 1 turns the second edge into a half circle of radius 2, which adds 2 pi to the
  // length and reaches out to (6, 2). An exact arc needs degree 2, so the straight edge is raised
  // to it.
  OdGePolyline3d mixed({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}, {0, 1, 0}, OdGeVector3d::kZAxis);
  OdGeNurbCurve3d joined = OdGeNurbCurve3d::fromCurve(mixed);
  EXPECT_EQ(joined.degree(), 2);
  EXPECT_NEAR(joined.length(), 4 + 2 * OdaPI, 1e-9);
  EXPECT_TRUE(joined.isOn({6, 2, 0}));
}

TEST(Nurbs, ThroughFitPoints) {
  OdGeVector3d up(0, 3, 0), down(0, -1, 0);
  // The two flags tell which of the given tangents count. half drops the one at its end, which
  // then behaves like an end without a tangent.
  OdGeNurbCurve3d curve(kPoints, up, down), natural(kPoints, {}, {}), half(kPoints, up, down, true, false);
  for (const auto* c : {&curve, &natural, &half}) {
    for (const auto& p : kPoints) EXPECT_TRUE(c->isOn(p));
  }
  double end = curve.getInterval().upperBound();
  EXPECT_EQ(curve.firstDeriv(0).normal(), up.normal());
  EXPECT_EQ(curve.firstDeriv(end).normal(), down);
  OdGeVector3dArray d;
  natural.evalPoint(0, 2, d);
  // d[1] is the second derivative. It vanishes at an end without a tangent, where the curve runs
  // out straight.
  EXPECT_TRUE(d[1].isZeroLength());
  half.evalPoint(end, 2, d);
  EXPECT_TRUE(d[1].isZeroLength());
  // Points on a circle give nearly one: the curve between them is not a polyline.
  OdGePoint3dArray ring;
  for (int i = 0; i < 12; ++i) ring.append({std::cos(i * OdaPI / 6), std::sin(i * OdaPI / 6), 0});
  // The first chord of the ring is 15 degrees off the circle's tangent, an error of about 0.26, so
  // 0.02 rules out the direction of a polyline.
  EXPECT_LE((kvxgeGetCloseSplineFirstDer(ring) - OdGeVector3d::kYAxis).length(), 0.02);
  // Points that coincide give no direction to fit along, and the curve stays empty.
  EXPECT_TRUE(OdGeNurbCurve3d({{1, 1, 1}, {1, 1, 1}}, {}, {}).controlPoints().empty());
}

// The first point is no special place of a closed curve: this one looks the same after half a turn.
TEST(Nurbs, ClosesEvenly) {
  // Half a turn maps the first point to the third and the second to the fourth. Half the range
  // further on, the curve must therefore be at the mirrored place, also right at the joint.
  OdGeNurbCurve3d curve({{0, -50, 0}, {15, 0, 0}, {0, 50, 0}, {-15, 0, 0}}, {}, {});
  ASSERT_TRUE(curve.makeClosed());
  const OdGeInterval range = curve.getInterval();
  for (const double part : {0.0, 0.1, 0.2, 0.3, 0.4}) {
    const OdGePoint3d one = curve.evalPoint(range.lowerBound() + part * range.length()),
                      other = curve.evalPoint(range.lowerBound() + (part + 0.5) * range.length());
    EXPECT_TRUE(one.isEqualTo({-other.x, -other.y, 0}, OdGeTol(1e-9))) << part;
  }
}

TEST(Nurbs, BendsLessWithinTheFitTolerance) {
  double length = OdGeNurbCurve3d(kPoints, {}, {}).length();
  for (const double tolerance : {0.01, 0.1, 1.0}) {
    const OdGeNurbCurve3d curve(kPoints, {}, {}, true, true, OdGeTol(tolerance));
    // length holds the result of the round before, beginning with the exact fit, so each looser
    // tolerance has to give a shorter curve.
    EXPECT_LT(curve.length(), length);
    length = curve.length();
    double farthest = 0;
    for (const auto& p : kPoints) farthest = std::max(farthest, curve.distanceTo(p));
    EXPECT_LE(farthest, tolerance);
    EXPECT_GT(farthest, tolerance / 2) << "the tolerance is used";
    EXPECT_TRUE(curve.evalPoint(0).isEqualTo(kPoints.first()) && curve.isOn(kPoints.last())) << "the ends stay";
  }
  // No fit point is farther than 20 from the line between the ends, so nothing forces the curve to
  // bend.
  const OdGeNurbCurve3d wide(kPoints, {}, {}, true, true, OdGeTol(20));
  EXPECT_NEAR(wide.length(), kPoints.first().distanceTo(kPoints.last()), 1e-3) << "a straight line is allowed";
}

TEST(Nurbs, ClosingAndOpening) {
  OdGeNurbCurve3d fitted(kPoints, {}, {}), control(3, OdGeKnotVector({0, 0, 0, 0, 1, 2, 2, 2, 2}), kPoints);
  ASSERT_TRUE(fitted.makeClosed());
  OdGePoint3dArray points;
  OdGeTol tol;
  bool given;
  OdGeVector3d start, end;
  ASSERT_TRUE(fitted.getFitData(points, tol, given, start, end));
  // Closing repeats the first fit point at the end and gives both ends the same tangent, which
  // makes the joint smooth.
  EXPECT_EQ(points.size(), kPoints.size() + 1);
  EXPECT_EQ(points.last(), points.first());
  EXPECT_TRUE(given && start == end);
  EXPECT_FALSE(fitted.makeClosed()) << "is closed already";

  // This curve has control points but no fit points, so closing must add a stretch without moving
  // the old one.
  OdGeNurbCurve3d ring = control;
  ASSERT_TRUE(ring.makeClosed());
  for (const auto* c : {&fitted, &ring}) {
    OdGeInterval range = c->getInterval();
    EXPECT_TRUE(c->isClosed());
    EXPECT_EQ(c->firstDeriv(range.lowerBound()).normal(), c->firstDeriv(range.upperBound()).normal());
  }
  EXPECT_TRUE(ring.isOn(control.evalPoint(0.7))) << "what was there stays";
  ASSERT_TRUE(ring.makeOpen() && fitted.makeOpen());
  // Opening takes the added stretch off again, and the old curve must come back with its pace
  // unchanged.
  expectSameShape(ring, control);
  EXPECT_FALSE(fitted.isClosed());
}

TEST(Nurbs, Joining) {
  OdGeNurbCurve3d line(OdGeLineSeg3d({-5, 0, 0}, kPoints.first()));
  // A quarter circle about (-6, 0) that ends at (-5, 0), where the line begins; the line in turn
  // ends at the first fit point.
  OdGeNurbCurve3d arc(OdGeCircArc3d({-6, 0, 0}, OdGeVector3d::kZAxis, OdGeVector3d::kXAxis, 1, -OdaPI2, 0));
  OdGeNurbCurve3d curve(kPoints, {}, {}), whole = arc;
  // The order matters: a curve is joined on only where it starts at the end of what is there. The
  // result takes the highest degree, 3 from the fitted curve, and the weights of the arc.
  ASSERT_TRUE(whole.joinWith(line) && whole.joinWith(curve));
  EXPECT_EQ(whole.degree(), 3);
  EXPECT_TRUE(whole.isRational());
  EXPECT_NEAR(whole.length(), OdaPI2 + 5 + curve.length(), 1e-8);
  EXPECT_TRUE(whole.isOn(arc.evalPoint(-0.5)) && whole.isOn({-2, 0, 0}) && whole.isOn(kPoints[2]));
  EXPECT_FALSE(whole.joinWith(arc)) << "does not start at the end";
}

TEST(Nurbs, NearestPointAtSharpBends) {
  // One span that turns back on itself in a hairpin.
  OdGeNurbCurve3d hairpin(3, OdGeKnotVector({0, 0, 0, 0, 1, 1, 1, 1}),
                          {{0, 0, 0}, {10, 0.01, 0}, {-9, 0.02, 0}, {1, 0, 0}});
  for (int i = 0; i <= 200; ++i) {
    double t = i / 200.0;
    EXPECT_LE(hairpin.distanceTo(hairpin.evalPoint(t)), 1e-11) << t;
  }
  OdGeNurbCurve3d corner = OdGeNurbCurve3d::fromCurve(OdGePolyline3d({{0, 0, 0}, {5, 0, 0}, {5, 5, 0}}));
  // At x = 3.9 the upright leg is 1.1 away and the level one 1, so the nearer leg wins only
  // narrowly.
  for (double x : {0.1, 2.5, 3.9}) EXPECT_NEAR(corner.distanceTo({x, 1, 0}), 1, 1e-12);
}

// As in tracks that count the seconds since 1970.
TEST(Nurbs, KnotsMayBeginAnywhere) {
  // The shape depends on the differences between knots alone, so a shifted start may not change
  // any length. Near 1.7e9 doubles are about 2.4e-7 apart, which leaves far fewer digits for
  // places between two knots.
  const auto lengthsFrom = [](double start) {  // of a curve with loops, and of what its parallel is made of
    OdGePoint3dArray points;
    OdGeKnotVector knots;
    for (int i = 0; i < 60; ++i) points.append({300 * std::cos(0.31 * i), 200 * std::sin(0.5 * i), 0});
    for (int i = 0; i < 64; ++i) knots.append(start + i);
    const OdGeNurbCurve3d curve(3, knots, points);
    OdArray<OdGeCurve3dPtr> parallels;
    curve.getTrimmedOffset(5, OdGeVector3d::kZAxis, parallels);
    std::vector<double> lengths{curve.length()};
    for (const auto& parallel : parallels) lengths.push_back(parallel->length());
    return lengths;
  };
  const std::vector<double> expected = lengthsFrom(0), lengths = lengthsFrom(1.7e9);
  // The parallel must also fall into the same number of pieces before the lengths can be compared
  // one by one.
  ASSERT_EQ(lengths.size(), expected.size());
  for (size_t i = 0; i < lengths.size(); ++i) EXPECT_NEAR(lengths[i], expected[i], 1e-9);
}

TEST(Nurbs, TracksCrossAsOftenWhereverTheirKnotsBegin) {
  const auto crossingsFrom = [](double start) {
    OdGePoint3dArray first, second;
    OdGeKnotVector knots;
    for (int i = 0; i < 40; ++i) {
      first.append({4.0 * i, 12 * std::sin(0.7 * i), 0});
      second.append({4.0 * i, 10 * std::cos(0.45 * i + 1), 0});
    }
    for (int i = 0; i < 44; ++i) knots.append(start + i);
    return OdGeCurveCurveInt3d(OdGeNurbCurve3d(3, knots, first), OdGeNurbCurve3d(3, knots, second)).numIntPoints();
  };
  // Makes sure there is something to compare, as two counts of zero would be equal too.
  EXPECT_GT(crossingsFrom(0), 5);
  EXPECT_EQ(crossingsFrom(1.7e9), crossingsFrom(0));
}

// Weights of both signs may lead there, or only to the far side of a circle. Summed up they would take long, and beside
// an endless box nothing else is found.
TEST(Nurbs, WhatPassesInfinityHasNoLength) {
  const auto curve = [](int degree, const OdGeDoubleArray& weights, const OdGePoint3dArray& points) {
    const int spans = points.length() - degree;
    OdGeKnotVector knots;
    // Clamping repeats the end knots: degree 2 with three points gives 0 0 0 1 1 1.
    for (int i = -degree; i <= spans + degree; ++i) knots.append(std::clamp(i, 0, spans));
    return OdGeNurbCurve3d(degree, knots, points, weights);
  };
  const double y = std::sqrt(0.75);
  // A weight of 0.5 would give the third of the unit circle that passes (-1, 0); the negative one
  // gives the other two thirds. The denominator 1 - 3t + 3t² never falls below 0.25, so the length
  // is finite.
  EXPECT_NEAR(curve(2, {1, -0.5, 1}, {{-0.5, -y, 0}, {-2, 0, 0}, {-0.5, y, 0}}).length(), Oda2PI * 2 / 3, 1e-9);
  // The denominator is (2 - 3t)², zero at t = 2/3.
  EXPECT_EQ(curve(2, {4, -2, 1}, {{0, 0, 0}, {1, 2, 0}, {2, 4, 0}}).length(), INFINITY);  // it only touches 0
  OdGePoint3dArray points;
  OdGeDoubleArray weights;
  for (int i = 0; i < 2000; ++i) {
    points.append(OdGePoint3d(i, i * 7 % 5, 0));
    weights.append(i % 2 ? -1 : 1);
  }
  const OdGeNurbCurve3d wild = curve(3, weights, points);
  EXPECT_EQ(wild.length(), INFINITY);
  // The box stays finite all the same: its upper corner is the largest x and y of the control
  // points.
  EXPECT_EQ(wild.extents().maxPoint, OdGePoint3d(1999, 4, 0));
}
