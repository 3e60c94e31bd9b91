/*
 * Checks the curve entities through their common interface: splitting, offsets, parameters,
 * transforms, extending, crossings, areas and nearest points. Many tests walk a table of cases and
 * compare the outcome with a short text from sketch, where an empty text stands for a refusal or
 * for no result. Angles are radians in the calls and degrees in the texts. A polyline's parameter
 * counts segments, so 2.5 is halfway along the third, while a line's is a length and a circle's an
 * angle. A positive bulge bows to the right of travel.
 */
#include <gtest/gtest.h>

#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/ray.h"
#include "entities/spline.h"
#include "entities/xline.h"
#include "geometry/plane.h"
#include "tests/entities/sketch.h"

namespace {
const OdGeVector3d up = OdGeVector3d::kZAxis;

// Bulges are given from the first vertex on, and a shorter list leaves the later segments
// straight. The vertices must exist before their bulges are set.
std::unique_ptr<OdDbPolyline> polyline(std::initializer_list<OdGePoint2d> points, bool closed,
                                       std::initializer_list<double> bulges = {}) {
  auto made = std::make_unique<OdDbPolyline>();
  for (const OdGePoint2d& point : points) made->addVertexAt(made->numVerts(), point);
  int i = 0;
  for (double bulge : bulges) made->setBulgeAt(i++, bulge);
  made->setClosed(closed);
  return made;
}

// One row of the split table: the curve, the parameters to cut at in the order a caller might pass
// them, and the pieces in the order they must come back.
struct Split {
  std::string name;
  std::shared_ptr<OdDbCurve> curve;
  OdGeDoubleArray params;
  std::string pieces;  // empty: refused
};
}  // namespace

// Commands take pieces by their number: a wrong order deletes the wrong part of a drawing.
TEST(Curves, SplitOrder) {
  // Circles and ellipses are cut at angles, so the tables count in quarter turns.
  const double quarter = OdaPI2;
  const std::shared_ptr<OdDbCurve> line = std::make_shared<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(10, 0, 0)),
                                   ray = std::make_shared<OdDbRay>(OdGePoint3d(0, 0, 0), OdGeVector3d::kXAxis),
                                   xline = std::make_shared<OdDbXline>(OdGePoint3d(0, 0, 0), OdGeVector3d::kXAxis),
                                   circle = std::make_shared<OdDbCircle>(OdGePoint3d(), up, 2),
                                   ellipse =
                                       std::make_shared<OdDbEllipse>(OdGePoint3d(), up, OdGeVector3d(4, 0, 0), 0.5),
                                   square = polyline({{0, 0}, {4, 0}, {4, 4}, {0, 4}}, true),
                                   square3d = std::make_shared<OdDb3dPolyline>(
                                       OdDb::k3dSimplePoly, OdGePoint3dArray{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}, true);
  // Pieces come in the order of the curve, even for cuts given as 7 and 3, and cuts at an end or
  // at the same place leave no empty piece. On a closed curve the first piece starts at the lowest
  // cut and the last one runs through the seam: the square cut at 0.5 and 2.5 gives (2,0) to
  // (2,4), then (2,4) through the origin to (2,0). A single cut opens a closed polyline but is
  // refused for a circle.
  const Split cases[] = {
      {"line", line, {7, 3}, "line 0,0 3,0 | line 3,0 7,0 | line 7,0 10,0"},
      {"line at its ends", line, {0, 10}, "line 0,0 10,0"},
      {"line off its end", line, {11}, ""},
      {"same place twice", line, {3, 3}, "line 0,0 3,0 | line 3,0 10,0"},
      {"ray", ray, {2, 5}, "line 0,0 2,0 | line 2,0 5,0 | ray 5,0 to 1,0"},
      {"construction line", xline, {2, 5}, "ray 2,0 to -1,0 | line 2,0 5,0 | ray 5,0 to 1,0"},
      {"circle", circle, {3 * quarter, quarter}, "arc 0,0 r2 90..270 | arc 0,0 r2 270..450"},
      {"circle once", circle, {quarter}, ""},
      {"ellipse", ellipse, {quarter, 2 * quarter}, "ellipse 0,0 4,0 0.5 90..180 | ellipse 0,0 4,0 0.5 180..450"},
      {"whole ellipse", ellipse, {0, 4 * quarter}, "ellipse 0,0 4,0 0.5 0..360"},
      {"closed polyline", square, {0.5, 2.5}, "poly 2,0 4,0 4,4 2,4 | poly 2,4 0,4 0,0 2,0"},
      {"closed polyline once", square, {1}, "poly 4,0 4,4 0,4 0,0 4,0"},
      {"closed 3D polyline", square3d, {0.5, 1}, "poly3d 2,0 4,0 | poly3d 4,0 4,4 0,0 2,0"},
  };
  for (const Split& c : cases) {
    OdDbCurveArray pieces;
    const OdResult result = c.curve->getSplitCurves(c.params, pieces);
    // Success and an expected text must go together, so a call that reports success without pieces
    // fails here too.
    EXPECT_EQ(result == eOk, !c.pieces.empty()) << c.name;
    EXPECT_EQ(sketch(pieces), c.pieces) << c.name;
  }
}

TEST(Curves, SplitKeepsBulgesAndWidths) {
  // Bulge 1 is a half circle of radius 1 with its lowest point at (1,-1). Each half turns through
  // 90°, and its bulge is the tangent of a quarter of that, 0.4142. The width grows from 1 to 3
  // along the segment, so it is 2 at the cut.
  auto bow = polyline({{0, 0}, {2, 0}}, false, {1});
  bow->setWidthsAt(0, 1, 3);
  OdDbCurveArray pieces;
  ASSERT_EQ(bow->getSplitCurves(OdGeDoubleArray{0.5}, pieces), eOk);
  EXPECT_EQ(sketch(pieces), "poly 0,0 b0.4142 w1..2 1,-1 w2..2 | poly 1,-1 b0.4142 w2..3 2,0 w3..3");
}

// To the right of travel: FILLET, OFFSET and hatches all rest on this sign.
TEST(Curves, OffsetsGoRight) {
  // An empty text means that no curve comes out, as for the circle of radius 2 offset by -2, which
  // would shrink to a point. The result code is not compared.
  struct Case {
    std::shared_ptr<OdDbCurve> curve;
    double dist;
    std::string expected;
  };
  const auto line = std::make_shared<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(0, 10, 0));
  // With its normal pointing down, this circle runs clockwise seen from above. Right is judged
  // from the curve's own normal, so a positive distance still makes it larger.
  const auto below = std::make_shared<OdDbCircle>(OdGePoint3d(), -up, 2);
  const Case cases[] = {
      {line, 1, "line 1,0 1,10"},
      {line, -1, "line -1,0 -1,10"},
      {std::make_shared<OdDbCircle>(OdGePoint3d(), up, 2), 1, "circle 0,0 r3"},
      {std::make_shared<OdDbCircle>(OdGePoint3d(), up, 2), -2, ""},
      {below, 1, "circle 0,0 r3 n0,0,-1"},
      {std::make_shared<OdDbArc>(OdGePoint3d(), 2, 0, OdaPI), -1, "arc 0,0 r1 0..180"},
      {std::make_shared<OdDbRay>(OdGePoint3d(), OdGeVector3d::kXAxis), 1, "ray 0,-1 to 1,0"},
  };
  for (const Case& c : cases) {
    OdDbCurveArray curves;
    c.curve->getOffsetCurves(c.dist, curves);
    EXPECT_EQ(sketch(curves), c.expected);
  }
}

TEST(Curves, Parameters) {
  const OdDbLine line({0, 0, 0}, {0, 5, 0});
  // The arc starts at 270° and ends at 90°. Its end parameter must be raised by a full turn to
  // 450°, so that parameters grow from start to end and 360° lies inside the range.
  const OdDbArc arc({1, 0, 0}, 2, 1.5 * OdaPI, 0.5 * OdaPI);
  const auto bow = polyline({{0, 0}, {2, 0}, {2, 3}}, false, {1});
  struct Case {
    const OdDbCurve& curve;
    double start, end, length, at;
    std::string point;
  };
  // The bow is a half circle of length π followed by a straight segment of 3. Parameter 0.5 is the
  // middle of the half circle, at (1,-1).
  const Case cases[] = {{line, 0, 5, 5, 2, "0,2"},
                        {arc, 1.5 * OdaPI, 2.5 * OdaPI, 2 * OdaPI, 2 * OdaPI, "3,0"},
                        {*bow, 0, 2, OdaPI + 3, 0.5, "1,-1"}};
  for (const Case& c : cases) {
    double start, end, length, param, dist;
    OdGePoint3d point;
    c.curve.getStartParam(start);
    c.curve.getEndParam(end);
    c.curve.getDistAtParam(end, length);
    EXPECT_DOUBLE_EQ(start, c.start);
    EXPECT_DOUBLE_EQ(end, c.end);
    EXPECT_NEAR(length, c.length, 1e-12);
    ASSERT_EQ(c.curve.getPointAtParam(c.at, point), eOk);
    EXPECT_EQ(sketch(point), c.point);
    // Goes from parameter to point and back, then through the distance and back again, so the four
    // conversions have to agree with one another.
    ASSERT_EQ(c.curve.getParamAtPoint(point, param), eOk);
    EXPECT_NEAR(param, c.at, 1e-12);
    ASSERT_EQ(c.curve.getDistAtParam(param, dist), eOk);
    ASSERT_EQ(c.curve.getParamAtDist(dist, param), eOk);
    EXPECT_NEAR(param, c.at, 1e-12);
    // Commands decide by this failure whether to project a pick.
    EXPECT_NE(c.curve.getParamAtPoint(point + OdGeVector3d(0, 0, 1e-3), param), eOk);
  }
  OdGeVector3d radius;
  // The length here is 1, the radius of the arc, and not π, the distance covered per unit of the
  // parameter. Callers can rely on the direction but not on a speed.
  bow->getFirstDeriv(0.5, radius);
  EXPECT_NEAR(radius.length(), 1, 1e-12);
}

TEST(Curves, Transforms) {
  // This one turns X into -X. The next turns Z into -Z, which leaves flat curves in place but
  // reverses their normal.
  const auto mirrored = OdGeMatrix3d::mirroring(OdGePlane({}, OdGeVector3d::kXAxis));
  const auto turnedOver = OdGeMatrix3d::mirroring(OdGePlane::kXYPlane);
  const auto uneven = OdGeMatrix3d::scaling({2, 1, 1});
  const auto flattened = OdGeMatrix3d::projection(OdGePlane::kXYPlane, up);
  const OdDbArc arc({1, 0, 0}, 2, 0, OdaPI2), tilted({0, 0, 3}, {0, 1, 1}, 1, 0, OdaPI2);
  const OdDbCircle circle({1, 1, 5}, up, 1);
  const OdDbEllipse ellipse({0, 0, 0}, up, {4, 0, 0}, 0.5, 0, OdaPI2);
  const auto bow = polyline({{0, 0}, {2, 0}}, false, {1}), straight = polyline({{0, 0}, {2, 0}, {2, 2}}, false);
  struct Case {
    const OdDbCurve& curve;
    OdGeMatrix3d matrix;
    std::string expected;
  };
  // Uneven scaling changes the type where the old one cannot hold the shape: an arc becomes an
  // ellipse, and a polyline with a bulge a spline, while a straight polyline stays what it is.
  // Scaling the ellipse by 4 in Y makes its short half axis of 2 the long one, 8. The axes swap,
  // and the same quarter that was 0..90 is counted as 270..360. Mirroring turns the sign of a
  // bulge.
  const Case cases[] = {
      {arc, mirrored, "arc -1,0 r2 90..180"},           // keeps its normal, exchanges its ends
      {arc, turnedOver, "arc 1,0 r2 90..180 n0,0,-1"},  // X of the new ECS points the other way
      {arc, uneven, "ellipse 2,0 4,0 0.5 0..90"},
      {circle, uneven, "ellipse 2,1,5 2,0 0.5 0..360"},
      {circle, flattened, "circle 1,1 r1"},
      {ellipse, mirrored, "ellipse 0,0 -4,0 0.5 270..360"},
      {ellipse, uneven, "ellipse 0,0 8,0 0.25 0..90"},
      {ellipse, OdGeMatrix3d::scaling({1, 4, 1}), "ellipse 0,0 0,8 0.5 270..360"},
      {*bow, mirrored, "poly 0,0 b-1 -2,0"},
      {*bow, OdGeMatrix3d::scaling(3), "poly 0,0 b1 6,0"},
      {*bow, uneven, "AcDbSpline"},
      {*straight, uneven, "poly 0,0 4,0 4,2"},
  };
  for (const Case& c : cases) {
    // The copy belongs to the test, and the original stays unchanged for the comparison of end
    // points below.
    std::unique_ptr<OdDbEntity> copy;
    ASSERT_EQ(c.curve.getTransformedCopy(c.matrix, copy), eOk) << c.expected;
    EXPECT_EQ(sketch(copy.get()), c.expected);
    // The copy runs through the images of the same points, in one direction or the other.
    OdGePoint3d start, end, from, to;
    const auto* moved = OdDbCurve::cast(copy.get());
    c.curve.getStartPoint(start);
    c.curve.getEndPoint(end);
    moved->getStartPoint(from);
    moved->getEndPoint(to);
    start = c.matrix * start;
    end = c.matrix * end;
    EXPECT_TRUE((start == from && end == to) || (start == to && end == from)) << c.expected;
  }
}

TEST(Curves, ExtendOutwardsOnly) {
  struct Case {
    std::shared_ptr<OdDbCurve> curve;
    bool start;
    OdGePoint3d to;
    std::string expected;  // empty: refused
  };
  // Extending changes the curve itself, so each row gets a new one.
  const auto line = [] { return std::make_shared<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(10, 0, 0)); };
  const auto arc = [] { return std::make_shared<OdDbArc>(OdGePoint3d(), 2, 0, OdaPI2); };
  // The last segment is a half circle over (5,1), run clockwise around (5,0). Going on to (5,-1)
  // makes it 270°, and the tangent of a quarter of that is 2.4142, negative for clockwise.
  const auto bow = std::shared_ptr<OdDbCurve>(polyline({{0, 0}, {4, 0}, {6, 0}}, false, {0, -1}));
  // The target must lie on the curve's own continuation, beyond the end that is named. For the
  // line, (12,1) lies beside it, (5,0) within it, and (12,0) beyond the wrong end when the start
  // is to move. A circle has no end to move.
  const Case cases[] = {
      {line(), true, {-3, 0, 0}, "line -3,0 10,0"},
      {line(), false, {12, 0, 0}, "line 0,0 12,0"},
      {line(), true, {12, 0, 0}, ""},
      {line(), false, {12, 1, 0}, ""},
      {line(), false, {5, 0, 0}, ""},
      {arc(), true, {0, -2, 0}, "arc 0,0 r2 270..450"},
      {arc(), false, {0, -2, 0}, "arc 0,0 r2 0..270"},
      {std::make_shared<OdDbRay>(OdGePoint3d(), up), true, {0, 0, -2}, "ray 0,0,-2 to 0,0,1"},
      {bow, false, {5, -1, 0}, "poly 0,0 4,0 b-2.4142 5,-1"},
      {std::make_shared<OdDbCircle>(OdGePoint3d(), up, 2), true, {2, 0, 0}, ""},
  };
  for (const Case& c : cases) {
    // Taken before the call, because a refused extension must leave the curve as it was.
    const std::string before = sketch(c.curve.get());
    EXPECT_EQ(c.curve->extend(c.start, c.to) == eOk, !c.expected.empty()) << before;
    EXPECT_EQ(sketch(c.curve.get()), c.expected.empty() ? before : c.expected);
  }
}

TEST(Curves, Crossings) {
  // The second line passes 7 above the first and stops at y = 1, so it must be both extended and
  // projected before the two cross. The third only touches the first at its end, which counts as a
  // crossing.
  const OdDbLine line({0, 0, 0}, {10, 0, 0}), above({5, 5, 7}, {5, 1, 7}), touching({10, 0, 0}, {10, 5, 0});
  const OdDbCircle circle({5, 0, 0}, up, 2);
  const OdDbRay ray({20, -3, 0}, {0, 1, 0});
  const auto square = polyline({{1, -1}, {3, -1}, {3, 1}, {1, 1}}, true);
  struct Case {
    const OdDbCurve &curve, &other;
    OdDb::Intersect type;
    bool seenFromAbove;
    std::string expected;
  };
  // The type names the operand that may be lengthened, seen from the curve on which the call is
  // made. Extending the line reaches the ray at (20,0). In a projected crossing the point lies on
  // the calling curve, which is why exchanging the operands moves it from height 0 to height 7.
  const Case cases[] = {
      {line, circle, OdDb::kOnBothOperands, false, "3,0 7,0"},
      {line, *square, OdDb::kOnBothOperands, false, "1,0 3,0"},
      {line, touching, OdDb::kOnBothOperands, false, "10,0"},
      {line, ray, OdDb::kOnBothOperands, false, ""},
      {line, ray, OdDb::kExtendThis, false, "20,0"},
      {line, above, OdDb::kExtendArg, false, ""},
      {line, above, OdDb::kExtendArg, true, "5,0"},
      {above, line, OdDb::kExtendThis, true, "5,0,7"},
  };
  for (const Case& c : cases) {
    OdGePoint3dArray points;
    const OdResult result = c.seenFromAbove ? c.curve.intersectWith(&c.other, c.type, OdGePlane::kXYPlane, points)
                                            : c.curve.intersectWith(&c.other, c.type, points);
    // Finding nothing has a result code of its own, so callers can tell it from success without
    // counting the points.
    EXPECT_EQ(result, c.expected.empty() ? eNoIntersections : eOk);
    EXPECT_EQ(sketch(points), c.expected);
  }
}

TEST(Curves, Areas) {
  double area = 0;
  EXPECT_EQ(OdDbCircle({3, 3, 3}, {1, 1, 1}, 2).getArea(area), eOk);
  EXPECT_NEAR(area, 4 * OdaPI, 1e-10);
  EXPECT_EQ(OdDbEllipse({}, up, {4, 0, 0}, 0.5).getArea(area), eOk);
  EXPECT_NEAR(area, 8 * OdaPI, 1e-10);
  EXPECT_EQ(OdDbArc({}, 2, 0, OdaPI).getArea(area), eOk);  // closed by its chord
  EXPECT_NEAR(area, 2 * OdaPI, 1e-10);
  // The rectangle alone measures 4 by 2. The bulge on the right side bows outwards and the one on
  // the left inwards, both half circles of radius 1, so they cancel out.
  EXPECT_EQ(polyline({{0, 0}, {4, 0}, {4, 2}, {0, 2}}, true, {0, 1, 0, -1})->getArea(area), eOk);
  EXPECT_NEAR(area, 8, 1e-10);  // one half circle added, one taken away
  // An unbounded curve has no area, and neither has the 3D polyline below, whose fourth vertex
  // leaves the plane of the others.
  EXPECT_NE(OdDbRay().getArea(area), eOk);
  EXPECT_NE(OdDb3dPolyline(OdDb::k3dSimplePoly, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 1}}).getArea(area), eOk);
}

// A pick in a tilted view finds the place under the cursor, not the one nearest in space.
TEST(Curves, NearestAlongTheView) {
  const OdDbLine steep({0, 0, 0}, {10, 0, 10});
  const OdDbCircle circle({0, 0, 0}, up, 5);
  const auto spline =
      std::make_shared<OdDbSpline>(OdGePoint3dArray{{0, 0, 0}, {5, 0, 9}, {10, 0, 0}}, OdGeVector3d(), OdGeVector3d());
  OdGePoint3d found;
  // Seen from above, the place under (3,1) is x = 3, where the line has climbed to 3. The nearest
  // point in space would be (1.5,0,1.5).
  ASSERT_EQ(steep.getClosestPointTo({3, 1, 0}, up, found), eOk);
  EXPECT_EQ(sketch(found), "3,0,3");
  ASSERT_EQ(circle.getClosestPointTo({3, 4, 100}, up, found), eOk);
  EXPECT_EQ(sketch(found), "3,4");
  // From the side the circle looks like a straight stretch, and its near and far halves cover each
  // other. Two points fit equally well, so y alone is checked.
  ASSERT_EQ(circle.getClosestPointTo({9, 0, 5}, OdGeVector3d::kXAxis, found), eOk);  // seen edge-on
  EXPECT_NEAR(found.y, 0, 1e-9);
  ASSERT_EQ(spline->getClosestPointTo({5, 2, -3}, up, found), eOk);
  EXPECT_EQ(sketch(found), "5,0,9");
}

// Files are full of segments that were meant to be straight.
TEST(Curves, NearlyStraightArcs) {
  // As the bulge shrinks, the radius grows without limit: a chord of 1e4 with bulge 1e-13 has a
  // radius of about 2.5e16. Computing through the centre would then lose the arc's small height to
  // rounding.
  for (double bulge : {1e-2, 1e-5, 1e-7, 1e-9, 1e-13, 1e-17}) {
    SCOPED_TRACE(bulge);
    OdDbPolyline polyline;
    polyline.addVertexAt(0, {0, 0}, bulge);
    polyline.addVertexAt(1, {1e4, 0});
    polyline.addVertexAt(2, {1e4, 1e4});
    // The height of an arc over its chord is the bulge times half the chord: 50 for the first
    // bulge, practically nothing for the last. The arc bows to the right of travel, so the middle
    // lies at minus this height.
    const double height = bulge * 1e4 / 2;
    OdGePoint3d middle;
    polyline.getPointAtParam(0.5, middle);
    EXPECT_NEAR(middle.y, -height, 1e-3 * height + 1e-4);
    OdGeExtents3d box;
    polyline.getGeomExtents(box);
    EXPECT_NEAR(box.minPoint.y, -height, 1e-3 * height + 1e-4);
    std::unique_ptr<OdDbEntity> scaled;
    // Uneven scaling takes another path for bulges than for straight segments, and it must succeed
    // for values that are neither clearly one nor the other.
    EXPECT_EQ(polyline.getTransformedCopy(OdGeMatrix3d::scaling(OdGeScale3d(1, 2, 1)), scaled), eOk);
  }
}

// Whatever is cut, broken or measured at a point begins with this.
TEST(Curves, FindTheirPointsAtEverySize) {
  for (const double size : {1.0, 1e3, 1e5, 1e7}) {
    // The second centre puts the circle's starting point on the origin. The third lies so far out
    // that neighbouring doubles are about 4e-9 apart, so a fixed tiny tolerance would lose points
    // there.
    for (const OdGePoint3d& center :
         {OdGePoint3d(), OdGePoint3d(-size, 0, 0), OdGePoint3d(32512345.678, 5412345.678, 0)}) {
      const OdGeVector3d along = OdGeVector3d(std::cos(0.5), std::sin(0.5), 0) * size;
      const OdGePoint3d end = center + along;
      // Begins at the far end, with one distinctly round segment and one that is almost straight.
      auto path = polyline({{end.x, end.y}, {center.x, center.y}, {center.x + size, center.y}}, false, {0.4, -1e-4});
      const std::pair<const char*, std::shared_ptr<OdDbCurve>> curves[] = {
          {"line", std::make_shared<OdDbLine>(center, end)},
          {"circle", std::make_shared<OdDbCircle>(center, up, size)},
          {"arc", std::make_shared<OdDbArc>(center, up, size, 5, 2)},
          {"ellipse", std::make_shared<OdDbEllipse>(center, up, along, 0.342, 0, Oda2PI)},
          {"flat ellipse", std::make_shared<OdDbEllipse>(center, up, along, 0.001, 0, Oda2PI)},
          {"polyline", std::move(path)},
      };
      for (const auto& [name, curve] : curves) {
        double from = 0, until = 0, found = 0;
        curve->getStartParam(from);
        curve->getEndParam(until);
        int lost = 0;
        // Leaves out both ends, since on a closed curve they are one point with two valid
        // parameters.
        for (int i = 1; i < 1000; ++i) {
          const double param = from + (until - from) * i / 1000;
          OdGePoint3d point;
          ASSERT_EQ(curve->getPointAtParam(param, point), eOk);
          // A point counts as lost if it is not found or if it comes back with another parameter.
          // The tolerance grows with the end parameter, because a line's runs up to its length.
          // Counting gives one message per curve instead of hundreds.
          lost += curve->getParamAtPoint(point, found) != eOk || std::abs(found - param) > 1e-5 * std::max(1.0, until);
        }
        EXPECT_EQ(lost, 0) << name << " of " << size << " at " << center.x;
      }
    }
  }
}
