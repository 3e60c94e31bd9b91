/*
 * Checks splines and helices through their public measures: fit points, splitting, lengths and end
 * points. The splines come from a few shared fit points, which the tests edit, cut and turn into
 * polylines. The helix test is one long sequence in which each part goes on from the state the one
 * before it left, so its steps can't be reordered.
 */
#include "entities/helix.h"
#include "entities/polyline.h"
#include "geometry/plane.h"
#include "tests/entities/drawing_test.h"

namespace {
const OdGePoint3dArray wave{{0, 0, 0}, {3, 4, 0}, {6, 0, 0}, {9, 4, 0}};
}

TEST(Splines, FitPointsStayOnTheCurve) {
  OdDbSpline spline(wave, {}, {});
  // Index -1 puts the point before the first. The others move up by one, so index 2 on the next
  // line is the former second point, 3,4.
  ASSERT_EQ(spline.insertFitPointAt(-1, {-3, 0, 0}), eOk);
  ASSERT_EQ(spline.setFitPointAt(2, {3, 5, 0}), eOk);
  EXPECT_EQ(spline.numFitPoints(), 5);
  for (int i = 0; i < spline.numFitPoints(); ++i) {
    OdGePoint3d point;
    double param;
    spline.getFitPointAt(i, point);
    // A parameter is found only for a point on the curve, so success shows that the curve still
    // passes through the edited fit points.
    EXPECT_EQ(spline.getParamAtPoint(point, param), eOk) << i;
  }
  // Two fit points in the same place span no length, and such data is refused.
  EXPECT_EQ(OdDbSpline(wave, {}, {}).setFitData({{1, 1, 0}, {1, 1, 0}}, 3, 0, {}, {}), eInvalidInput);
  // Control points are the other form: whoever changes one gives up the fit points.
  spline.setControlPointAt(1, {0, 9, 0});
  EXPECT_FALSE(spline.hasFitData());
}

TEST(Splines, ManyFitPointsAreStretchedAtOnce) {
  OdGePoint3dArray points;
  OdArray<int> half;
  for (int i = 0; i < 10000; ++i) points.append(OdGePoint3d(i, i % 7, 0));
  for (int i = 5000; i < 10000; ++i) half.append(i);
  OdDbSpline spline(points, {}, {});
  // Fitting the curve again for each of the 5000 moved points would take far longer than the
  // limit; the call has to move them all and fit once.
  const auto start = std::clock();
  ASSERT_EQ(spline.moveStretchPointsAt(half, {10, 0, 0}), eOk);
  EXPECT_LT(std::clock() - start, 2 * CLOCKS_PER_SEC);
  // The last point that stays, the first that moves and the last of all.
  for (int i : {4999, 5000, 9999}) {
    OdGePoint3d point;
    spline.getFitPointAt(i, point);
    EXPECT_EQ(point, OdGePoint3d(i < 5000 ? i : i + 10, i % 7, 0));
  }
}

TEST(Splines, PiecesAndCopiesAreTheSameCurve) {
  const OdDbSpline open(wave, {0, 1, 0}, {});
  OdGePoint3dArray ring = wave;
  // The ring ends where it starts, with the same tangent at both ends, which makes it a closed
  // curve.
  ring.append(OdGePoint3d(wave.first()));
  const OdDbSpline closed(ring, {0, 1, 0}, {0, 1, 0});
  EXPECT_FALSE(open.isClosed());
  EXPECT_TRUE(closed.isClosed());
  for (const OdDbSpline* spline : {&open, &closed}) {
    double start, end, length, sum = 0;
    spline->getStartParam(start);
    spline->getEndParam(end);
    spline->getDistAtParam(end, length);
    if (spline->isClosed()) {
      EXPECT_EQ(start, 0);
    }
    OdDbCurveArray pieces;
    // Two cuts divide the open curve into three pieces. In the closed one the piece after end / 2
    // runs on over the start to end / 4, which leaves two.
    ASSERT_EQ(spline->getSplitCurves(OdGeDoubleArray{end / 4, end / 2}, pieces), eOk);
    ASSERT_EQ(pieces.size(), spline->isClosed() ? 2u : 3u) << "a closed one isn't cut at its start";
    // Taken from the first piece and not from the curve, because the pieces of the closed one
    // begin at a cut. From there each piece has to start where the last one ended, and the lengths
    // have to add up to the whole.
    OdGePoint3d meeting;
    pieces.first()->getStartPoint(meeting);
    for (const auto& piece : pieces) {
      OdGePoint3d from, to;
      double last, part;
      piece->getStartPoint(from);
      piece->getEndPoint(to);
      piece->getEndParam(last);
      piece->getDistAtParam(last, part);
      EXPECT_TRUE(from.isEqualTo(meeting, OdGeTol(1e-9)));
      meeting = to;
      sum += part;
    }
    EXPECT_NEAR(sum, length, 1e-7);
  }
  std::unique_ptr<OdDbCurve> polyline;
  ASSERT_EQ(closed.toPolyline(polyline, 10), eOk);
  EXPECT_TRUE(OdDbPolyline::cast(polyline.get()));
  EXPECT_TRUE(polyline->isClosed());
}

TEST(Splines, HelixIsExactEnoughToBuildOn) {
  OdDbHelix helix;
  helix.setAxisPoint({1, 2, 3});
  helix.setStartPoint({6, 2, 3});
  helix.setTopRadius(2);
  // Holds the turns while the height is set, so 10 / 2.5 gives a turn height of 4.
  helix.setConstrain(OdDbHelix::kTurns);
  helix.setTurns(2.5);
  helix.setHeight(10);
  EXPECT_DOUBLE_EQ(helix.turnHeight(), 4);
  double end;
  helix.getEndParam(end);
  for (int i = 0; i <= 50; ++i) {
    OdGePoint3d point;
    helix.getPointAtParam(end * i / 50, point);
    // The expected point follows from the height alone, so the parameter needn't grow evenly with
    // z. Halfway, at z = 8, part is 0.5, the angle 1.25 turns and the radius 5 - 1.5 = 3.5.
    const double part = (point.z - 3) / 10, angle = part * 2.5 * Oda2PI, radius = 5 - 3 * part;
    EXPECT_NEAR(point.distanceTo({1 + radius * std::cos(angle), 2 + radius * std::sin(angle), point.z}), 0, 1e-4);
  }
  // What stays when the height changes.
  helix.setConstrain(OdDbHelix::kTurnHeight);
  // Now the turn height is held: 20 / 4 gives 5 turns, and the turn height takes the sign of the
  // height.
  helix.setHeight(-20);
  EXPECT_DOUBLE_EQ(helix.turns(), 5);
  EXPECT_DOUBLE_EQ(helix.turnHeight(), -4);
  // This height would need 501 turns, which is refused.
  EXPECT_EQ(helix.setHeight(4 * 501), eInvalidInput);
  // One radius may be 0, as in a cone, but not both.
  helix.setTopRadius(0);
  EXPECT_EQ(helix.setBaseRadius(0), eInvalidInput);

  // LENGTHEN gives a helix one of its pieces and sets the axis again.
  OdDbCurveArray pieces;
  helix.getEndParam(end);
  ASSERT_EQ(helix.getSplitCurves(OdGeDoubleArray{end / 2}, pieces), eOk);
  OdGePoint3d wanted, got;
  pieces[0]->getEndPoint(wanted);
  ASSERT_EQ(helix.copyFrom(pieces[0].get()), eOk);
  // Setting the same axis builds the curve again from the measures, so the end only stays in place
  // if copyFrom took over those of the piece.
  helix.setAxisVector(helix.axisVector());
  helix.getEndPoint(got);
  EXPECT_TRUE(got.isEqualTo(wanted, OdGeTol(1e-6)));

  // Mirroring reverses the winding, and the flag has to follow. The end of the mirrored curve is
  // noted before setTwist replaces it, so that the two can be compared.
  helix.transformBy(OdGeMatrix3d::mirroring(OdGePlane({}, OdGeVector3d::kXAxis)));
  EXPECT_FALSE(helix.twist());
  helix.getEndPoint(wanted);
  helix.setTwist(false);  // made anew from its measures
  helix.getEndPoint(got);
  EXPECT_TRUE(got.isEqualTo(wanted, OdGeTol(1e-6)));
}
