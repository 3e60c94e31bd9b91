// What the corner and trim commands stand on.
#include "entities/curve_geometry.h"
#include "entities/intersect.h"

#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline_view.h"
#include "geometry/arc3d.h"
#include "tests/entities/drawing_test.h"

namespace {
// Each point goes in at the current vertex count, so the vertices keep the order of the list. All
// bulges stay at their default.
OdDbPolyline chain(std::initializer_list<OdGePoint2d> points, bool closed = false) {
  OdDbPolyline polyline;
  for (const OdGePoint2d& point : points) polyline.addVertexAt(polyline.numVerts(), point);
  polyline.setClosed(closed);
  return polyline;
}
}  // namespace

TEST(CurveGeometry, FilletInACorner) {
  OdGePoint3d center, first, second;
  // The rays leave (1,1) to the right and upwards. A circle of radius 2 touching both has its
  // centre 2 away from each, at (3,3), and touches them at (3,1) and (1,3).
  ASSERT_EQ(lmutads::ray2RayTTR({{1, 1, 0}, OdGeVector3d(1, 0, 0)}, {{1, 1, 0}, OdGeVector3d(0, 1, 0)}, 2, center,
                                first, second),
            RTNORM);
  EXPECT_EQ(sketch({center, first, second}), "3,3 3,1 1,3");
  // Opposite rays form one straight line, which has no corner for a circle to sit in, so the call
  // must reject them.
  EXPECT_EQ(lmutads::ray2RayTTR({{}, OdGeVector3d(1, 0, 0)}, {{}, OdGeVector3d(-1, 0, 0)}, 2, center, first, second),
            RTREJ);
}

TEST(CurveGeometry, NearestCandidateAlongTheCurve) {
  const OdGeCircArc3d circle({}, OdGeVector3d::kZAxis, 1);
  OdGePoint3d found;
  // Round the seam: 350° lies nearer to 5° than 40° does.
  const auto at = [](double degrees) {
    return OdGePoint3d(std::cos(degrees * OdaPI / 180), std::sin(degrees * OdaPI / 180), 0);
  };
  // The distances along the circle are 15° and 35°. Comparing plain angles would give 345 and 35
  // and pick the wrong candidate.
  ASSERT_EQ(lmutads::findColsestPnt(circle, {at(40), at(350)}, at(5), found), RTNORM);
  EXPECT_EQ(found, at(350));
  EXPECT_EQ(lmutads::findColsestPnt(circle, {}, at(5), found), RTERROR);
}

TEST(CurveGeometry, SamePlane) {
  const OdDbLine flat({0, 0, 0}, {1, 0, 0}), upright({0, 0, 0}, {0, 0, 1}), skew({0, 5, 1}, {0, 5, 2});
  const OdDbCircle circle({0, 0, 0}, OdGeVector3d::kZAxis, 1);
  EXPECT_TRUE(lmutads::isOnSamePlane(&flat, &circle));
  // Two lines that meet span a plane of their own, here XZ. A circle brings a fixed plane with it,
  // so the upright line fails against it, and the skew line neither meets the flat one nor runs
  // parallel to it.
  EXPECT_TRUE(lmutads::isOnSamePlane(&flat, &upright));
  EXPECT_FALSE(lmutads::isOnSamePlane(&upright, &circle));
  EXPECT_FALSE(lmutads::isOnSamePlane(&flat, &skew));
  const OdDbLine ahead({5, 0, 0}, {9, 0, 0});
  EXPECT_TRUE(lmutads::isColinearTo(&flat, &ahead));
  EXPECT_FALSE(lmutads::isColinearTo(&flat, &upright));
}

TEST(CurveGeometry, PolylinesPassPointsTwice) {
  const OdDbPolyline eight = chain({{0, 0}, {4, 4}, {4, 0}, {0, 4}});
  // The first and third segments cross at (2,2), each at its middle, so the point has the
  // parameters 0.5 and 2.5. A caller that wants one answer gets the lower from getParamAtPoint.
  const OdGeDoubleArray passes = PlacesOnPolyline(eight).passesAt({2, 2, 0});
  ASSERT_EQ(passes.size(), 2u);
  EXPECT_NEAR(passes[0], 0.5, 1e-12);
  EXPECT_NEAR(passes[1], 2.5, 1e-12);
  double lowest;
  ASSERT_EQ(eight.getParamAtPoint({2, 2, 0}, lowest), eOk);
  EXPECT_DOUBLE_EQ(lowest, 0.5);
  const OdDbLine line({-1, 1, 0}, {9, 1, 0});
  // The line y = 1 meets the segments at (1,1), (4,1) and (3,1), which are 0.25, 0.75 and 0.25 of
  // the way along them. Sorting keeps the test independent of the order in which crossings are
  // found.
  OdGeDoubleArray params = CrossedCurve(eight).paramsWhere(line, false);
  std::sort(params.begin(), params.end());
  ASSERT_EQ(params.size(), 3u);
  const double expected[] = {0.25, 1.75, 2.25};
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(params[i], expected[i], 1e-12);
}

TEST(CurveGeometry, OpeningKeepsTheLastSegment) {
  OdDbPolyline triangle = chain({{0, 0}, {4, 0}, {4, 4}}, true);
  ASSERT_EQ(lmutads::makePolyLineOpen(&triangle), eOk);
  EXPECT_EQ(sketch(&triangle), "poly 0,0 4,0 4,4 0,0");
  // The polyline is open by now, so a second call must succeed without adding the first vertex
  // again.
  ASSERT_EQ(lmutads::makePolyLineOpen(&triangle), eOk);
  EXPECT_EQ(triangle.numVerts(), 4);
}

TEST(PolylineViews, SegmentsLeadToVertices) {
  const OdDbPolyline doubled = chain({{0, 0}, {4, 0}, {4, 0}, {4, 4}});  // one vertex twice
  KvedLwPolyLine view;
  ASSERT_EQ(view.Set(&doubled), eOk);
  int segment, vertex;
  // The view passes over the segment of no length between vertices 1 and 2. Its segment 1
  // therefore starts at vertex 2, and a segment 2 does not exist.
  view.globalToLocalParam(view.paramOf({4, 1, 0}), segment);
  ASSERT_TRUE(view.GetPolylineVert(segment, vertex));
  EXPECT_EQ(segment, 1);
  EXPECT_EQ(vertex, 2);
  EXPECT_FALSE(view.GetPolylineVert(2, vertex));

  // A corner beyond the end: the last segment reaches for the line.
  const OdGeLine3d above({0, 9, 0}, OdGeVector3d(1, 0, 0));
  ASSERT_EQ(view.Set(&doubled, &above), eOk);
  EXPECT_TRUE(view.AcGePolyline().isOn({4, 9, 0}));
}

TEST(PolylineViews, WriteToTheVerticesAtOnce) {
  OdDb2dPolyline polyline(OdDb::k2dSimplePoly, {{0, 0, 0}, {4, 0, 0}}, 2, false, 0, 0, {-1});
  Kved2dPolyLine view;
  ASSERT_EQ(view.Set(&polyline), eOk);
  OdGeCircArc3d arc;
  ASSERT_EQ(view.getArcSegAt(0, arc), eOk);
  EXPECT_EQ(arc.normal(), OdGeVector3d::kZAxis);  // unreversed, though the segment runs clockwise
  ASSERT_EQ(view.addVertexAt(2, {4, 4, 2}, 0, 1, 1), eOk);
  // The new bulge of 0 replaces the -1 of the first vertex, which is why the sketch below shows no
  // bulge.
  ASSERT_EQ(view.setPointAt(0, {1, 0, 2}, 0, 0, 0), eOk);
  EXPECT_EQ(sketch(&polyline), "poly2d 1,0 4,0 4,4 w1..1");
  EXPECT_EQ(view.removeVertexAt(7), eInvalidIndex);
}
