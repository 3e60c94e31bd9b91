/*
 * Checks curves in space and in the plane: their parameters, lengths, nearest points, projections,
 * common planes and parallels. Where it can, a test compares two independent ways to one result,
 * such as a length with the sum of short chords or a nearest point with thousands of samples.
 * Other expectations are worked out by hand from simple shapes. Several shapes lie about a million
 * units from the origin, where rounding shows first. The parallels are checked by measuring from
 * their points back to the source.
 */
#include <gtest/gtest.h>

#include "geometry/arc2d.h"
#include "geometry/nurbs3d.h"

static const OdGeVector3d kUp = OdGeVector3d::kZAxis;

// Makes one curve of each of five kinds, none of them in an easy position, for the checks that all
// kinds share.
static OdArray<OdGeCurve3dPtr> oneOfEach() {
  OdArray<OdGeCurve3dPtr> all;
  // Both x and y are square to the tilted direction, so they span the plane of the ellipse.
  OdGeVector3d tilted = OdGeVector3d(1, 2, 3).normal(), x = tilted.perpVector(), y = tilted.crossProduct(x);
  OdGePoint3dArray points{{0, 0, 0}, {4, 1, 0}, {5, 5, 0}, {1, 6, 0}};
  all.append(std::make_unique<OdGeLineSeg3d>(OdGePoint3d(1e6, 2, 3), OdGePoint3d(1e6 + 4, 6, 8)));
  // The end angle is smaller than the start angle, so the arc runs on through 0 and spans 1.0 + 2
  // * OdaPI - 5.5, about 1.78.
  all.append(std::make_unique<OdGeCircArc3d>(OdGePoint3d(1, 2, 3), tilted, x, 5, 5.5, 1.0));
  all.append(std::make_unique<OdGeEllipArc3d>(OdGePoint3d(1, 2, 3), x, -y, 5, 2, 4.0, 8.5));
  // The points lie flat, but the first direction rises, so the spline leaves their plane.
  all.append(std::make_unique<OdGeNurbCurve3d>(points, OdGeVector3d(0, 1, 1), OdGeVector3d()));
  // Mixes a flat arc, straight pieces and a half circle turning the other way, with the last piece
  // leading back to the start.
  all.append(std::make_unique<OdGePolyline3d>(points, OdGeDoubleArray{0.3, 0, -1, 0}, kUp, true));
  return all;
}

// What must agree for every kind of curve, whatever its shape.
TEST(Curves, ParametersPointsAndLengthsAgree) {
  for (const auto& curve : oneOfEach()) {
    // Tells which kind of curve failed.
    SCOPED_TRACE(int(curve->type()));
    OdGeInterval range = curve->getInterval();
    double lo = range.lowerBound(), hi = range.upperBound(), third = lo + range.length() / 3, whole = curve->length();
    auto back = curve->copy();
    back->reverseParam();
    auto part = curve->trimmed(third, hi);
    OdGeExtents3d box = curve->extents();
    OdGePoint3dArray fine;
    curve->getSamplePoints(lo, hi, 1e-4, fine);
    double chords = 0;
    // Chords are a little shorter than the curve, hence the wide tolerance of a thousandth.
    for (size_t i = 1; i < fine.size(); ++i) chords += fine[i].distanceTo(fine[i - 1]);
    EXPECT_NEAR(chords, whole, 1e-3 * whole);
    EXPECT_NEAR(part->length(), curve->length(third, hi), 1e-8);
    EXPECT_NEAR(back->length(), whole, 1e-8);
    OdGePoint3d start, end, last;
    EXPECT_TRUE(curve->hasStartPoint(start) && curve->hasEndPoint(end) && back->hasEndPoint(last));
    // Turned round, the curve must end exactly where it began.
    EXPECT_EQ(last, start);
    // These places keep away from the ends, since the differences below also need points on both
    // sides of t.
    for (double f : {0.1, 0.45, 0.8}) {
      double t = lo + f * range.length();
      OdGeVector3d d[2];
      // d[0] receives the first derivative and d[1] the second.
      OdGePoint3d p = curve->evaluate(t, 2, d);
      EXPECT_NEAR(curve->paramOf(p), t, 1e-8);
      EXPECT_TRUE(curve->isOn(p) && back->isOn(p));
      EXPECT_TRUE(box.minPoint.x <= p.x && box.maxPoint.y >= p.y && box.maxPoint.z >= p.z - 1e-12);
      double step = 1e-5;
      // The slope between two points close to t on either side must agree with the derivative; the
      // same is done below with first derivatives for the second one.
      OdGeVector3d numeric = (curve->evalPoint(t + step) - curve->evalPoint(t - step)) / (2 * step);
      EXPECT_LE((numeric - d[0]).length(), 1e-4);
      EXPECT_LE(((curve->firstDeriv(t + step) - curve->firstDeriv(t - step)) / (2 * step) - d[1]).length(), 1e-4);
      // Length and parameter must undo each other: the length up to t leads back to t.
      EXPECT_NEAR(curve->paramAtLength(lo, curve->length(lo, t)), t, 1e-8);
      // The foot of a point beside the curve.
      OdGePoint3d beside = p + d[0].perpVector() * 0.01;
      // The distance has to stay small against the bends, or another place on the curve could be
      // nearer than p.
      EXPECT_NEAR(curve->distanceTo(beside), 0.01, 1e-9);
    }
  }
}

// Parameters go on past the ends of a curve, while nearest points stop there.
TEST(Curves, ParametersBeyondTheEnds) {
  OdGeLineSeg3d line({0, 0, 0}, OdGePoint3d(10, 0, 0));
  // The line has parameter 0 at x = 0 and 1 at x = 10, so x = -5 gives -0.5 and x = 20 gives 2.
  // The height of 3 has no effect.
  EXPECT_DOUBLE_EQ(line.paramOf({-5, 3, 0}), -0.5);
  EXPECT_DOUBLE_EQ(line.paramOf({20, 3, 0}), 2);
  EXPECT_EQ(line.closestPointTo({20, 3, 0}), OdGePoint3d(10, 0, 0));
  OdGeCircArc3d quarter({0, 0, 0}, kUp, OdGeVector3d::kXAxis, 1, 0, OdaPI2);
  // Straight below the centre the angle is 270 degrees, counted on from the start, and not -90.
  EXPECT_NEAR(quarter.paramOf({0, -7, 0}), 1.5 * OdaPI, 1e-12);
  // The foot on the full circle is not part of the quarter, so the nearer of its two ends is
  // taken: (1, 0, 0) is about 7.06 away and (0, 1, 0) about 8.
  EXPECT_EQ(quarter.closestPointTo({0.1, -7, 0}), OdGePoint3d(1, 0, 0));
  // The point lies on the circle but not on this quarter of it.
  EXPECT_FALSE(quarter.isOn({-1, 0, 0}));
  // A line without ends has no length and answers -1; the interval of a ray likewise has a
  // negative length.
  EXPECT_EQ(OdGeLine3d().length(), -1);
  EXPECT_LT(OdGeRay3d().getInterval().length(), 0);
}

TEST(Curves, ArcsThroughThreePointsAndFromBulges) {
  OdGeCircArc3d arc;
  // The middle point decides which way round the arc goes: here over the top, which makes half a
  // circle.
  ASSERT_TRUE(arc.set({5, 0, 0}, {0, 5, 0}, {-5, 0, 0}));
  EXPECT_EQ(arc.center(), OdGePoint3d::kOrigin);
  EXPECT_NEAR(arc.endAng(), OdaPI, 1e-12);
  // Three points in a row have no circle. The call fails and has to leave the arc as it was.
  EXPECT_FALSE(arc.set({0, 0, 0}, {1, 1, 0}, {2, 2, 0}));
  EXPECT_NEAR(arc.radius(), 5, 1e-12) << "unchanged";
  // Far from the origin, where squares of coordinates would lose the digits.
  ASSERT_TRUE(arc.set({1e6 + 3, 1e6 + 4, 0}, {1e6, 1e6 + 5, 0}, {1e6 - 4, 1e6 + 3, 0}));
  EXPECT_LE(arc.center().distanceTo({1e6, 1e6, 0}), 1e-8);

  OdGeCircArc3d right = OdGeCircArc3d::fromBulge({0, 0, 0}, {2, 0, 0}, -1, kUp);
  // A negative bulge turns clockwise, which is told by the normal pointing down. From (0, 0) to
  // (2, 0) the half circle therefore passes above, through (1, 1).
  EXPECT_EQ(right.normal(), -kUp);
  EXPECT_EQ(right.startPoint(), OdGePoint3d(0, 0, 0));
  EXPECT_EQ(right.evalPoint((right.startAng() + right.endAng()) / 2), OdGePoint3d(1, 1, 0));
  for (double bulge : {0.2, 1.0, 3.0, -0.5, -2.0}) {
    OdGeCircArc2d flat({1e6, 3}, {1e6 + 2, 5}, bulge);
    EXPECT_LE(flat.startPoint().distanceTo({1e6, 3}), 1e-9);
    EXPECT_LE(flat.endPoint().distanceTo({1e6 + 2, 5}), 1e-9);
    EXPECT_NEAR(flat.bulge(), bulge, 1e-9);
    // The angles grow along the arc for negative bulges too.
    EXPECT_GT(flat.endAng(), flat.startAng());
    OdGePoint2d top = flat.evalPoint((flat.startAng() + flat.endAng()) / 2);
    // The bulge is the height of the arc over half its chord. The chord from (0, 3) to (2, 5),
    // moved by a million, is 2 * sqrt(2) long, so the top lies |bulge| * sqrt(2) from its middle.
    EXPECT_NEAR(top.distanceTo({1e6 + 1, 4}), std::abs(bulge) * std::sqrt(2), 1e-8);
  }
}

TEST(Curves, Projections) {
  // The second plane leans by 45 degrees.
  OdGePlane ground, steep({0, 0, 0}, OdGeVector3d(0, 1, 1));
  OdGeCircArc3d level({1, 1, 7}, kUp, 3), upright({1, 1, 7}, OdGeVector3d::kYAxis, 3);
  auto flat = level.orthoProject(ground), tilted = level.orthoProject(steep), edge = upright.orthoProject(ground);
  ASSERT_EQ(flat->type(), OdGeType::circArc);
  ASSERT_EQ(tilted->type(), OdGeType::ellipArc);
  // One diameter keeps its length and the one across it shrinks by the cosine of 45 degrees: 3
  // becomes about 2.12.
  EXPECT_NEAR(static_cast<OdGeEllipArc3d&>(*tilted).minorRadius(), 3 * std::sqrt(0.5), 1e-12);
  ASSERT_EQ(edge->type(), OdGeType::lineSeg);
  // Seen from its edge the circle is a segment as long as its diameter, 2 * 3.
  EXPECT_NEAR(edge->length(), 6, 1e-12);
  // With a given direction the result is an ellipse even where it is round, unlike orthoProject,
  // which gave a circle above.
  EXPECT_EQ(level.project(ground, kUp)->type(), OdGeType::ellipArc) << "also in plan view";
  // A direction within the plane never reaches it, so there is no curve.
  EXPECT_EQ(level.project(ground, OdGeVector3d::kXAxis), nullptr);
  EXPECT_EQ(OdGeLineSeg3d({0, 0, 0}, OdGePoint3d(0, 0, 5)).orthoProject(ground), nullptr) << "a point";
  // Squeezed and sheared at once, the points must stay where the matrix puts them.
  OdGeMatrix3d shear = OdGeMatrix3d::coordSystem({1, 2, 3}, {1, 0, 0}, {0.5, 2, 0}, {0, 0.3, 1});
  auto sheared = level.transformed(shear);
  // Only the place is compared: the new ellipse has axes of its own, so its parameters need not
  // match those of the circle.
  for (double t : {0.3, 2.0, 4.0}) EXPECT_TRUE(sheared->isOn(shear * level.evalPoint(t)));
}

// A point near the middle has two nearest places; a part of the ellipse may hold the farther one only.
TEST(Curves, EllipsesFindTheNearestPoint) {
  struct {
    double start, end;
    OdGePoint3d from;
  } cases[] = {
      {0, Oda2PI, {0, 0, 0}},     {0, Oda2PI, {4.9, 0, 0}},   {OdaPI, Oda2PI, {0, 0.1, 0}},
      {0, OdaPI2, {-9, 0.1, 0}},  {OdaPI2, OdaPI, {5, 0, 0}}, {OdaPI, 1.5 * OdaPI, {1, 9, 0}},
      {3.2, 6.2, {-0.3, 0.4, 0}}, {0.1, 3.1, {0.3, -0.4, 0}},
  };
  for (auto& c : cases) {
    // Against the first radius of 5, the second makes the ellipse flat, round and upright.
    for (double b : {2.0, 5.0, 8.0}) {
      OdGeEllipArc3d arc({0, 0, 0}, OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, 5, b, c.start, c.end);
      double nearest = 1e9;
      // Tries 5001 points including both ends, as the nearest one may be an end of the part.
      for (int i = 0; i <= 5000; ++i) {
        nearest = std::min(nearest, arc.evalPoint(c.start + (arc.endAng() - c.start) * i / 5000).distanceTo(c.from));
      }
      // The message gives the index of the case and the second radius.
      EXPECT_NEAR(arc.distanceTo(c.from), nearest, 1e-5) << &c - cases << " " << b;
    }
  }
}

TEST(Curves, ClosedPolylinesCloseOnce) {
  // The same triangle, once with its first corner given again at the end. That must not add a
  // fourth piece without length.
  OdGePoint3dArray corners{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}, repeated = corners;
  repeated.append(OdGePoint3d(corners.first()));
  EXPECT_EQ(OdGePolyline3d(corners, true).numPieces(), 3);
  EXPECT_EQ(OdGePolyline3d(repeated, true).numPieces(), 3);
  // The first side is 4. The second is a half circle over a chord of 4, so 2 * OdaPI, and the
  // closing diagonal is sqrt(4 * 4 + 4 * 4).
  EXPECT_NEAR(OdGePolyline3d(repeated, {0, 1, 0, 0}, kUp, true).length(), 4 + 2 * OdaPI + std::sqrt(32.0), 1e-9);
  EXPECT_EQ(OdGePolyline3d(corners).numPieces(), 2);
}

TEST(Curves, PlanesThroughThem) {
  OdGeLineSeg3d a({0, 0, 0}, OdGePoint3d(1, 0, 0)), crossing({0, 0, 0}, OdGePoint3d(1, 1, 0));
  // Both lie 5 above the first line: one runs beside it, so a plane holds the two, and the other
  // runs across it, so none does.
  OdGeLineSeg3d parallel({0, 0, 5}, OdGePoint3d(1, 0, 5)), skew({0, 1, 5}, OdGePoint3d(0, 2, 5));
  OdGePlane plane;
  EXPECT_TRUE(a.isCoplanarWith(crossing, plane));
  EXPECT_TRUE(plane.normal().isParallelTo(kUp));
  EXPECT_TRUE(a.isCoplanarWith(parallel, plane));
  EXPECT_FALSE(a.isCoplanarWith(skew, plane));
  // A circle fixes its plane by itself. The first line lies in it, the parallel one 5 above it.
  EXPECT_TRUE(OdGeCircArc3d().isCoplanarWith(a, plane));
  EXPECT_FALSE(OdGeCircArc3d().isCoplanarWith(parallel, plane));
  // Only the last corner leaves the plane of the others.
  EXPECT_FALSE(OdGePolyline3d({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {1, 1, 1}}).isPlanar(plane));

  OdGePoint3d p;
  // The line falls by 1 for each step of 1 along x, so from a height of 4 it arrives at x = 4.
  EXPECT_TRUE(OdGePlane::kXYPlane.intersectWith(OdGeLine3d({0, 0, 4}, OdGeVector3d(1, 0, -1)), p));
  EXPECT_EQ(p, OdGePoint3d(4, 0, 0));
  // The segment has the same direction but ends at a height of 3.
  EXPECT_FALSE(OdGePlane::kXYPlane.intersectWith(OdGeLineSeg3d({0, 0, 4}, OdGePoint3d(1, 0, 3)), p)) << "too short";
  EXPECT_FALSE(OdGePlane::kXYPlane.intersectWith(a, p)) << "lies in it";

  EXPECT_EQ(OdGePolyline3d({{1, 1, 1}, {1, 1, 1}}).isDegenerate(), OdGeDegenerate::point);
  // Out and back on the same line covers no area, though the polyline is closed.
  EXPECT_EQ(OdGePolyline3d({{1, 1, 1}, {2, 2, 2}, {1, 1, 1}}, true).isDegenerate(), OdGeDegenerate::lineSegment);
  EXPECT_EQ(OdGeCircArc3d().isDegenerate(), OdGeDegenerate::no);
}

TEST(Curves, OffsetsToTheLeft) {
  OdArray<OdGeCurve3dPtr> made;
  // New curves are added to those already in the array, so after the second call it holds both.
  ASSERT_TRUE(OdGeLineSeg3d({0, 0, 0}, OdGePoint3d(10, 0, 0)).getTrimmedOffset(2, kUp, made));
  ASSERT_TRUE(OdGeCircArc3d({0, 0, 0}, kUp, 5).getTrimmedOffset(2, kUp, made));
  ASSERT_EQ(made.size(), 2u);
  // Seen from above, left of the direction of x is the side of positive y.
  EXPECT_EQ(made[0]->evalPoint(1), OdGePoint3d(10, 2, 0));
  // The circle runs counterclockwise, so its left is inside and 5 becomes 3.
  EXPECT_NEAR(static_cast<OdGeCircArc3d&>(*made[1]).radius(), 3, 1e-12);
  // A distance beyond the radius of 5 leaves no circle.
  EXPECT_FALSE(OdGeCircArc3d({0, 0, 0}, kUp, 5).getTrimmedOffset(6, kUp, made)) << "nothing left";
}

// Inside a sharp bend a part of the parallel must go; the rest stays at its distance.
TEST(Curves, OffsetsOfEllipsesAndSplines) {
  // The sharpest bends, at the long ends, have a radius of 3 * 3 / 6 = 1.5. Inside, a distance of
  // 1 stays smooth, 2 makes two corners, 1.5 * 1.002 makes corners that are hardly there, and 3.5
  // exceeds the half width of 3, so nothing is left.
  OdGeEllipArc3d egg({100, 0, 0}, OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, 6, 3);
  OdGeNurbCurve3d wave({{0, 0, 0}, {2, 3, 0}, {4, 0, 0}, {6, 3, 0}, {8, 0, 0}}, {}, {});
  // As a spline this has a real corner in its middle, where the direction jumps.
  OdGeNurbCurve3d corner = OdGeNurbCurve3d::fromCurve(OdGePolyline3d({{0, 0, 0}, {5, 0, 0}, {5, 5, 0}}));
  // The bulge tan(OdaPI / 8) is a quarter circle, here of radius 3 around (5, 3). It leaves the
  // first line and meets the last one without a corner.
  OdGeNurbCurve3d road = OdGeNurbCurve3d::fromCurve(
      OdGePolyline3d({{0, 0, 0}, {5, 0, 0}, {8, 3, 0}, {8, 9, 0}}, {0, std::tan(OdaPI / 8), 0, 0}, kUp, false));
  struct {
    const char* what;
    const OdGeCurve3d& source;
    double distance;
    int count;
    bool closed;
  } cases[] = {
      {"round an ellipse", egg, -2, 1, true},        {"inside", egg, 1, 1, true},
      {"inside, with two corners", egg, 2, 1, true}, {"the corners are small", egg, 1.5 * 1.002, 1, true},
      {"nothing left", egg, 3.5, 0, true},           {"a wave", wave, 0.3, 1, false},
      {"its valleys fill up", wave, -1.5, 1, false}, {"a corner", corner, -1, 1, false},
      {"inside the corner", corner, 1, 1, false},    {"a line, an arc and a line in one", road, 1, 1, false},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    OdArray<OdGeCurve3dPtr> made;
    // The call reports success only if at least one curve is left.
    EXPECT_EQ(c.source.getTrimmedOffset(c.distance, kUp, made, OdGeOffsetCorner::fillet), c.count > 0);
    ASSERT_EQ(int(made.size()), c.count);
    for (const auto& curve : made) {
      EXPECT_EQ(curve->isClosed(OdGeTol(1e-6)), c.closed);
      OdGePoint3dArray points;
      curve->getSamplePoints(200, points);
      // Outer corners are rounded with arcs, so points there keep the distance too. It must be
      // neither less nor more.
      for (const auto& p : points) EXPECT_NEAR(c.source.distanceTo(p), std::abs(c.distance), 2e-5);
    }
  }
}

// Bends of less than a degree, as polylines made from splines have them: no crumbs, each point at the distance, and
// back again the chain is where it was.
TEST(Curves, OffsetsOfSlightBendsLeaveNoCrumbs) {
  // Draws a wave of the given number of straight pieces over a length of 30, scaled by size and
  // moved by place along both axes.
  const auto wave = [](double size, double place, int count) {
    OdGePoint3dArray points;
    for (int i = 0; i <= count; ++i) {
      const double x = 30.0 * i / count;
      points.append(OdGePoint3d(place + size * x, place + size * (2 * std::sin(x / 4) + std::sin(x / 2.3)), 0));
    }
    return points;
  };
  const OdGePoint3dArray bend{{0, 0, 0}, {50, 0, 0}, {100, 0.01, 0}};
  OdGePoint3dArray ring;
  // The 2000 points go round an ellipse once. The first is not repeated, as the polyline is closed
  // by its flag.
  for (int i = 0; i < 2000; ++i)
    ring.append(OdGePoint3d(50 * std::cos(i * 0.001 * OdaPI), 30 * std::sin(i * 0.001 * OdaPI), 0));
  const struct {
    const char* what;
    OdGePoint3dArray points;
    double distance;
    double bulge = 0;  // of every third piece
    bool closed = false;
  } cases[] = {
      {"one bend", bend, 2.5},
      {"a wave", wave(1, 0, 200), 0.5},
      {"with flat arcs", wave(1, 0, 200), -0.5, 0.001},
      {"tiny", wave(0.001, 0, 200), 0.0005},
      {"huge", wave(1e7, 0, 200), 5e6},
      {"far away", wave(1, 1e6, 200), -0.5},
      {"its valleys fill up", wave(1, 0, 400), 5},
      {"pieces much shorter than the distance", wave(1, 0, 4000), -1},
      {"a ring", ring, 2.5, 0, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    OdGeDoubleArray bulges;
    // Pieces 0, 3, 6 and so on get the bulge; the others stay straight.
    for (size_t i = 0; i < c.points.size(); ++i) bulges.append(i % 3 ? 0 : c.bulge);
    const OdGePolyline3d source(c.points, bulges, kUp, c.closed);
    // The tolerance grows with the distance and, for rounding, with the coordinates: a distance of
    // 0.5 near 1e6 allows about 5e-8 + 1e-9.
    const double size = std::abs(c.distance), tolerance = 1e-7 * size + 1e-15 * source.extents().maxPoint.x;
    OdArray<OdGeCurve3dPtr> made, back;
    ASSERT_TRUE(source.getTrimmedOffset(c.distance, kUp, made, OdGeOffsetCorner::fillet));
    // A crumb would show up as a second curve.
    ASSERT_EQ(made.size(), 1u);
    OdGePoint3dArray points;
    made[0]->getSamplePoints(500, points);
    for (const auto& p : points) ASSERT_NEAR(source.distanceTo(p), size, tolerance);
    ASSERT_TRUE(made[0]->getTrimmedOffset(-c.distance, kUp, back, OdGeOffsetCorner::fillet));
    ASSERT_EQ(back.size(), 1u);
    // The way back may be shorter, since filled valleys do not return, but extra length would mean
    // leftover loops.
    EXPECT_LT(back[0]->length(), source.length() * (1 + 1e-6));
    points.clear();
    back[0]->getSamplePoints(500, points);
    for (const auto& p : points) ASSERT_GE(made[0]->distanceTo(p), size - tolerance);
  }
}

// However finely it is drawn: the pieces around the crossing are no obstacle.
TEST(Curves, OffsetsOfLoopsRunAcrossTheirCrossing) {
  // The loop is drawn from coarse to fine, because the number of pieces near the crossing changes
  // with it.
  for (int count : {13, 61, 601}) {
    SCOPED_TRACE(count);
    OdGePoint3dArray points;  // from the lower left to the lower right, once around in between
    for (int i = 0; i <= count; ++i) {
      // At t = -1 and t = 1 the curve passes the same point (0, -10), which is the crossing.
      const double t = 3.0 * i / count - 1.5;
      points.append(OdGePoint3d(10 * (t * t * t - t), -10 * t * t, 0));
    }
    const OdGePolyline3d loop(points);
    for (double distance : {0.4, -0.4}) {
      OdArray<OdGeCurve3dPtr> made;
      ASSERT_TRUE(loop.getTrimmedOffset(distance, kUp, made, OdGeOffsetCorner::fillet));
      // The parallel crosses itself as well and must not be cut in two there.
      ASSERT_EQ(made.size(), 1u);
      // From end to end the direction turns by about 305 degrees, or 5.3 radians. A parallel at
      // 0.4 differs by about 0.4 * 5.3 = 2.1, while losing the loop would cost far more than 3.
      EXPECT_NEAR(made[0]->length(), loop.length(), 3);
      // The ends move straight sideways, so each lies exactly the distance from the end it came
      // from.
      EXPECT_NEAR(made[0]->evalPoint(0).distanceTo(points.first()), 0.4, 1e-9);
      EXPECT_NEAR(made[0]->evalPoint(made[0]->getInterval().upperBound()).distanceTo(points.last()), 0.4, 1e-9);
    }
  }
}
