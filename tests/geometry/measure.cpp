/*
 * Checks small measuring functions with numbers that can be worked out by hand, then the clipping
 * of polygons to a convex frame. Functions that can fail report it by their result, so both the
 * result and the output are looked at.
 */
#include "geometry/measure.h"

#include <gtest/gtest.h>

#include "geometry/clip_boundary.h"

TEST(Measure, AnglesAndCrossings) {
  // Only x and y count: the direction runs straight down, three quarters of a turn, whatever the
  // heights. The polar point keeps the height of its base.
  EXPECT_DOUBLE_EQ(kvutAngle({1, 1, 0}, {1, 0, 7}), 1.5 * OdaPI);
  EXPECT_EQ(kvutAngle({1, 1, 0}, {1, 1, 0}), 0);
  EXPECT_EQ(kvutPolar({1, 1, 5}, OdaPI2, 2), OdGePoint3d(1, 3, 5));

  // A value no crossing here yields, so that a write by a failing call would show.
  OdGePoint3d p(7, 7, 7);
  EXPECT_EQ(kvdbInters({0, 0, 0}, {1, 0, 0}, {5, 1, 0}, {5, 2, 0}, true, p), RTERROR) << "beyond the segments";
  EXPECT_EQ(kvdbInters({0, 0, 0}, {1, 0, 0}, {0, 0, 0}, {2, 0, 0}, false, p), RTERROR) << "the same line";
  EXPECT_EQ(kvdbInters({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, 1, 1}, false, p), RTERROR) << "skew";
  EXPECT_EQ(p, OdGePoint3d(7, 7, 7)) << "unchanged without a crossing";
  EXPECT_EQ(kvdbInters({0, 0, 0}, {1, 0, 0}, {5, 1, 0}, {5, 2, 0}, false, p), RTNORM);
  EXPECT_EQ(p, OdGePoint3d(5, 0, 0));

  OdGeVector3d n;
  EXPECT_TRUE(geCalculateNormal({{0, 0, 1}, {0, 4, 1}, {4, 4, 1}}, n));
  EXPECT_EQ(n, -OdGeVector3d::kZAxis) << "clockwise seen from above";
  EXPECT_FALSE(geCalculateNormal({{0, 0, 1}, {1, 1, 2}, {2, 2, 3}}, n));
  EXPECT_FALSE(geCalculateNormal({{0, 0, 1}, {0, 4, 1}, {4, 4, 1}, {4, 0, 2}}, n));

  // The result is the power of ten of the leading digit, whatever the sign: 0.00123 is 1.23e-3 and
  // 4500 is 4.5e3. Zero has no such digit and gives 0.
  EXPECT_EQ(lmutads::findRealLowestBit(-0.00123), -3);
  EXPECT_EQ(lmutads::findRealLowestBit(4500), 3);
  EXPECT_EQ(lmutads::findRealLowestBit(0), 0);
}

// An image's frame is cut to the boundary that was drawn.
TEST(Measure, ClippingPolygons) {
  // Runs clockwise and repeats its first point; the polygons below mostly run the other way.
  OdGeClipBoundary2d frame({{0, 0}, {0, 4}, {4, 4}, {4, 0}, {0, 0}});
  struct {
    OdGePoint2dArray polygon;
    double area;
    size_t corners;
  } cases[] = {
      {{{-9, -9}, {9, -9}, {9, 9}, {-9, 9}}, 16, 4},  // round the frame: its own corners
      {{{1, 1}, {2, 1}, {2, 2}, {1, 1}}, 0.5, 3},
      {{{2, 2}, {6, 2}, {6, 6}, {2, 6}}, 4, 4},
      {{{5, 5}, {6, 5}, {6, 6}}, 0, 0},
      {{{4, 0}, {8, 0}, {8, 4}, {4, 4}}, 0, 0},  // only along an edge
  };
  for (auto& c : cases) {
    OdGePoint2dArray kept;
    // Having nothing left is no error: the result is eOk with no corners.
    ASSERT_EQ(frame.clipPolyline(c.polygon, kept), eOk);
    double area = 0;
    for (size_t i = 0; i < kept.size(); ++i) {
      // Sums the triangles between the origin and each edge, the last one leading back to the
      // first corner. The sign depends on the direction, so only the absolute value is compared.
      area += kept[i].asVector().crossProduct(kept[(i + 1) % kept.size()].asVector()) / 2;
    }
    EXPECT_EQ(kept.size(), c.corners);
    EXPECT_NEAR(std::abs(area), c.area, 1e-12);
  }
  OdGePoint2dArray kept;
  // The corner (1, 1) points inwards, and a boundary that is not convex is refused.
  EXPECT_NE(OdGeClipBoundary2d({{0, 0}, {4, 0}, {1, 1}, {0, 4}}).clipPolyline(cases[0].polygon, kept), eOk) << "dented";
}
