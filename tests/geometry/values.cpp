/*
 * Checks directions and matrices by comparing moved points with worked ones, and products with the
 * identity.
 */
#include <gtest/gtest.h>

#include "geometry/matrix.h"
#include "geometry/plane.h"

// Text, blocks and hatches all turn with this rule: a second one anywhere would twist drawings.
TEST(Geometry, ArbitraryAxisRule) {
  EXPECT_EQ(OdGeVector3d(0, 0, 1).perpVector(), OdGeVector3d::kXAxis);
  EXPECT_EQ(OdGeVector3d(0, 0, -1).perpVector(), -OdGeVector3d::kXAxis);
  // Z cross (3, 0, 0) is (0, 3, 0), which is brought to length 1.
  EXPECT_EQ(OdGeVector3d(3, 0, 0).perpVector(), OdGeVector3d::kYAxis);
  OdGeVector3d tilted(1, 2, 3);
  OdGePoint3d p(7, -4, 2);
  EXPECT_EQ(OdGeMatrix3d::worldToPlane(tilted) * (OdGeMatrix3d::planeToWorld(tilted) * p), p);
  EXPECT_TRUE(OdGeMatrix3d::planeToWorld(OdGeVector3d::kZAxis) == OdGeMatrix3d::kIdentity);
}

TEST(Geometry, MatricesMovePoints) {
  OdGePoint3d center(1, 1, 0);
  // The point lies 2 to the right of the center, so a quarter turn puts it 2 above.
  EXPECT_EQ(OdGeMatrix3d::rotation(OdaPI2, OdGeVector3d::kZAxis, center) * OdGePoint3d(3, 1, 0), OdGePoint3d(1, 3, 0));
  // The mirror is the plane x = 1: 3 goes to -1, and z stays.
  EXPECT_EQ(OdGeMatrix3d::mirroring(OdGePlane(center, OdGeVector3d::kXAxis)) * OdGePoint3d(3, 1, 5),
            OdGePoint3d(-1, 1, 5));
  OdGeMatrix3d m = OdGeMatrix3d::scaling({2, 3, 4}, center) * OdGeMatrix3d::rotation(1, {1, 2, 3});
  EXPECT_TRUE(m * m.inverse() == OdGeMatrix3d::kIdentity);
}
