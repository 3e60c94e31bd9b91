/*
 * Checks how the loops of a hatch are edited: parts around given points go, cut off along other
 * objects or, without cutters, loop by loop. CKvHatchLoops works out the new loops first and
 * writes them to the hatch in a second step, and the tests judge the result by the area left. The
 * hatch is a member of the fixture and carries each change over to the next call within a test, so
 * the order of the checks matters.
 */
#include "boundary/edited_loops.h"

#include <gtest/gtest.h>

#include "annotation/hatch.h"
#include "app/command_services.h"
#include "database/database.h"
#include "editor/document.h"
#include "entities/circle.h"
#include "entities/line.h"

namespace {

constexpr int outer = OdDbHatch::kExternal | OdDbHatch::kPolyline,
              island = OdDbHatch::kOutermost | OdDbHatch::kPolyline;

// A square of 10 with a square hole at (6,6) to (8,8).
struct CuttingHatches : testing::Test {
  // The cutters are appended to the current space, so a document has to be open before a test
  // draws them.
  CuttingHatches() { kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test"); }
  ~CuttingHatches() override { kvDocManagerPtr()->close(kvDocManagerPtr()->curDocument()); }
  void SetUp() override {
    hatch.appendLoop(outer, {{0, 0}, {10, 0}, {10, 10}, {0, 10}}, {});
    hatch.appendLoop(island, {{6, 6}, {8, 6}, {8, 8}, {6, 8}}, {});
  }
  OdDbObjectId line(double x1, double y1, double x2, double y2) {
    return appendEntityToCurrentSpace(std::make_unique<OdDbLine>(OdGePoint3d(x1, y1, 0), OdGePoint3d(x2, y2, 0)));
  }
  OdDbObjectId circle(double x, double y, double r) {
    return appendEntityToCurrentSpace(std::make_unique<OdDbCircle>(OdGePoint3d(x, y, 0), OdGeVector3d::kZAxis, r));
  }
  // Gives the area after the edit, or -1 if it is refused. A refusal returns before anything is
  // applied, so the hatch keeps its loops for the next call.
  double areaAfter(const OdGePoint3dArray& points, const OdDbObjectIdArray& cutters, bool preferRemoval = false) {
    double area = 0;
    if (!loops.recomputeLoopsAtPoints(hatch, points, cutters, preferRemoval)) return -1;
    EXPECT_TRUE(loops.applyToHatch(hatch));
    hatch.getArea(area);
    return area;
  }

  OdDbHatch hatch;
  CKvHatchLoops loops;
};

}  // namespace

TEST_F(CuttingHatches, ArePutBackAsTheyWere) {
  // Two half circles as a third loop, so that bulges and another type must survive as well.
  hatch.appendLoop(OdDbHatch::kDerived | OdDbHatch::kPolyline, {{1, 1}, {3, 1}}, {1, 1});
  hatch.appendSeedPoint({2, 1});
  ASSERT_TRUE(loops.loadFromHatch(hatch));
  OdDbHatch copy;
  ASSERT_TRUE(loops.applyToHatch(copy));
  ASSERT_EQ(copy.numLoops(), 3);
  for (int i = 0; i < 3; ++i) {
    int type = 0, otherType = 0;
    OdGePoint2dArray points, otherPoints;
    OdGeDoubleArray bulges, otherBulges;
    EXPECT_EQ(hatch.getLoopAt(i, type, points, bulges), eOk);
    EXPECT_EQ(copy.getLoopAt(i, otherType, otherPoints, otherBulges), eOk);
    EXPECT_EQ(type, otherType);
    EXPECT_TRUE(points == otherPoints && bulges == otherBulges);
  }
  OdGePoint2d seed;
  EXPECT_EQ(copy.getSeedPointAt(0, seed), eOk);
  EXPECT_TRUE(seed == OdGePoint2d(2, 1));

  OdDbHatch texts;
  texts.appendLoop(OdDbHatch::kTextbox, {{0, 0}, {1, 0}, {1, 1}}, {});
  loops.loadFromHatch(texts);
  // A text box loop cannot be applied, and the target must then keep the three loops it had.
  EXPECT_FALSE(loops.applyToHatch(copy));
  EXPECT_EQ(copy.numLoops(), 3);
}

TEST_F(CuttingHatches, AreCutAlongObjects) {
  // Of the 100, the part up to x = 4 goes and 60 stay, less the hole of 4.
  EXPECT_DOUBLE_EQ(areaAfter({{2, 5, 0}}, {line(4, -1, 4, 11)}), 60 - 4);  // left of the line goes
  // This starts from the 56 left above and takes out a disc of radius 0.5.
  EXPECT_NEAR(areaAfter({{5, 5, 0}}, {circle(5, 5, 0.5)}), 56 - OdaPI / 4, 1e-9);
  // A point outside the hatch picks nothing, nor does an empty list.
  EXPECT_EQ(areaAfter({{20, 5, 0}}, {line(5, -1, 5, 11)}), -1);
  EXPECT_EQ(areaAfter({}, {line(5, -1, 5, 11)}), -1);
}

TEST_F(CuttingHatches, KeepWhatOtherObjectsEnclose) {  // in the part that goes
  hatch.removeLoopAt(1);
  // The point is left of the line but outside the circle. The left 70 go except for the disc,
  // which leaves 30 and pi.
  EXPECT_NEAR(areaAfter({{3.5, 5, 0}}, {line(7, -1, 7, 11), circle(5, 5, 1)}), 30 + OdaPI, 1e-9);
}

TEST_F(CuttingHatches, AreRemovedAroundPoints) {
  hatch.appendLoop(outer, {{20, 0}, {30, 0}, {30, 10}, {20, 10}}, {});
  EXPECT_DOUBLE_EQ(areaAfter({{5, 5, 0}}, {}), 100);  // the hole goes with its area
  hatch.removeLoopAt(0);
  // The hatch is empty by now, so this restores the square and its hole as the only loops.
  SetUp();
  EXPECT_EQ(areaAfter({{5, 5, 0}}, {}), -1);          // nothing would be left
  EXPECT_DOUBLE_EQ(areaAfter({{7, 7, 0}}, {}), 100);  // within both: the outer one stays
  EXPECT_EQ(areaAfter({{5, 5, 0}}, {}), -1);          // the last loop stays, too
}

// Else the hole would be filled where the area around it is gone.
TEST_F(CuttingHatches, TakeTheirIslandsAlong) {
  // The part of the circle around (7,5) that lies in the hole. At y = 6 the circle is wider than
  // the hole; its arc meets the sides of the hole at height h above the centre. That gives a
  // rectangle 2 wide and h - 1 high, plus the circle segment above it: 0.236 + 0.524 = 0.760.
  const double h = std::sqrt(1.25), shared = 2 * (h - 1) + 2.25 * std::acos(h / 1.5) - h;
  const struct {
    OdGePoint3d picked;
    OdDbObjectId cutter;
    double area;
    const char* what;
  } cases[] = {
      {{9, 5, 0}, line(4, -1, 4, 11), 40, "a hole on the side that goes"},
      {{9, 5, 0}, line(7, -1, 7, 11), 70 - 2, "half of it"},
      {{2, 5, 0}, line(7, -1, 7, 11), 30 - 2, "the other half"},
      {{7, 5, 0}, circle(7, 7, 2.5), 100 - 6.25 * OdaPI, "a hole in a circle that goes"},
      {{3, 5, 0}, line(2, -1, 2, 11), 20, "all but a strip"},
      {{7, 5, 0}, circle(7, 5, 1.5), 96 - (2.25 * OdaPI - shared), "a circle over its edge"},
  };
  const auto whole = cloneOf(hatch);
  for (const auto& c : cases) {
    // Each case starts from the whole hatch, since areaAfter changes it.
    hatch = *whole;
    EXPECT_NEAR(areaAfter({c.picked}, {c.cutter}), c.area, 1e-9) << c.what;
  }
}
