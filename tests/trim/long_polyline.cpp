// A fill that another program has written as one polyline going to and fro.
#include <gtest/gtest.h>

#include "entities/intersect.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "trim/cut.h"

// It took hours to look through all of it for each stroke.
TEST(Trim, FenceAcrossManyStrokesIsQuick) {
  constexpr int strokes = 100000;
  OdDbPolyline fill(strokes + 1);
  for (int i = 0; i <= strokes; ++i) fill.addVertexAt(i, {i * 0.01, i % 2 * 100.0});
  const OdDbLine fence({-1, 10, 0}, {2000, 10, 0}), edge({-1, 20, 0}, {2000, 20, 0});
  OdGePoint3dArray crossed;
  fill.intersectWith(&fence, OdDb::kOnBothOperands, crossed);
  const OdGeDoubleArray picks = pickParameters(fill, crossed);
  ASSERT_EQ(picks.length(), strokes);
  TrimRecord record;
  ASSERT_TRUE(choosePieces(fill, CrossedCurve(fill).paramsWhere(edge, false), picks, 1e-9, record));
  OdArray<std::unique_ptr<OdDbCurve>> pieces;
  ASSERT_EQ(fill.getSplitCurves(record.splitParams, pieces), eOk);
  EXPECT_EQ(pieces.length(), strokes + 1);
  EXPECT_EQ(record.removeIndices.size(), size_t(strokes / 2 + 1));  // the lower turns
}
