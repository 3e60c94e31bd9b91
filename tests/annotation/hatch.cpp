/*
 * Checks hatches: the loops that bound them, the pattern lines that fill them, and how both follow
 * transformations, DXF and changes of the boundary. Most tests fill a square or a half disc and
 * compare the length of the lines or the area with values worked out by hand. They need no
 * drawing, except the last, which watches a hatch tied to a circle.
 */
#include "annotation/hatch.h"

#include <gtest/gtest.h>

#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/entity_lists.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "geometry/arc2d.h"
#include "geometry/linear2d.h"
#include "geometry/plane.h"
#include "runner/memory_limit.h"

namespace {
// The first point is repeated at the end to close the loop. Its area is 3.2 * 3.2 = 10.24.
const OdGePoint2dArray square{{0, 0}, {3.2, 0}, {3.2, 3.2}, {0, 3.2}, {0, 0}};

void addHalfDisc(OdDbHatch& hatch) {  // of radius 2, as curves
  OdDbHatch::Edges edges;
  // The arc runs from (2, 0) over the top to (-2, 0) and the line leads back. The kinds passed
  // along must be in the order of the edges.
  edges.push_back(std::make_unique<OdGeCircArc2d>(OdGePoint2d(0, 0), 2, 0, OdaPI));
  edges.push_back(std::make_unique<OdGeLineSeg2d>(OdGePoint2d(-2, 0), OdGePoint2d(2, 0)));
  ASSERT_EQ(hatch.appendLoop(OdDbHatch::kExternal, edges, {OdDbHatch::kCirArc, OdDbHatch::kLine}), eOk);
  // The hatch takes over the curves and leaves the vector empty.
  EXPECT_TRUE(edges.empty());
}

// Length times spacing comes close to the filled area, which lets the tests check a pattern
// without knowing its single lines.
double linesLength(const OdDbHatch& hatch) {
  OdGePoint2dArray starts, ends;
  EXPECT_EQ(hatch.getHatchLinesData(starts, ends), eOk);
  double sum = 0;
  for (size_t i = 0; i < starts.size(); ++i) sum += starts[i].distanceTo(ends[i]);
  return sum;
}
}  // namespace

TEST(Hatch, TooManyLinesShowSolid) {
  OdDbHatch hatch;
  hatch.appendLoop(OdDbHatch::kExternal, square, {});
  ASSERT_EQ(hatch.setPattern(OdDbHatch::kPreDefined, L"ANSI31"), eOk);
  EXPECT_EQ(hatch.evaluateHatch(), eOk);
  OdResBuf before;
  // The variable counts for all hatches, so the old value is kept and put back at the end for the
  // other tests.
  ASSERT_TRUE(getVariable(L"HPMAXLINES", before));
  setVariable(L"HPMAXLINES", OdResBuf(RTLONG, 1000));
  hatch.setPatternScale(1e-4);
  EXPECT_EQ(hatch.evaluateHatch(), eHatchTooDense);
  setVariable(L"HPMAXLINES", before);
}

// Plans converted from metres to millimetres may have hundreds of them.
TEST(Hatch, ThoseThatShowSolidTakeNoMemoryForLines) {
  // They all stay alive until the end, so about 32 MB of lines in each would add up and break the
  // limit.
  std::vector<OdDbHatch> hatches(10);
  const MemoryLimit memory(200'000'000);  // the lines of all would take 320 MB
  for (OdDbHatch& hatch : hatches) {
    hatch.appendLoop(OdDbHatch::kExternal, square, {});
    ASSERT_EQ(hatch.setPattern(OdDbHatch::kPreDefined, L"GRAVEL"), eOk);
    hatch.setPatternScale(5e-4);
    EXPECT_EQ(hatch.evaluateHatch(), eHatchTooDense);
  }
}

TEST(Hatch, FilledAreaIsMetAtItsEdge) {
  OdDbHatch hatch;
  addHalfDisc(hatch);
  OdGePoint3dArray points;
  const OdDbLine line(OdGePoint3d(0, -5, 0), OdGePoint3d(0, 5, 0));
  EXPECT_EQ(hatch.intersectWith(&line, OdDb::kOnBothOperands, points), eOk);
  ASSERT_EQ(points.length(), 2);
  // The line at x = 0 meets the flat edge at y = 0 and the arc at y = 2. Adding them makes the
  // order of the points irrelevant.
  EXPECT_NEAR(points[0].y + points[1].y, 2, 1e-9);
}

TEST(Hatch, UnknownPatternChangesNothing) {
  OdDbHatch hatch;
  hatch.setPattern(OdDbHatch::kPreDefined, L"NET");
  // The failed call must leave name, type and both line definitions of NET as they were, not just
  // report an error.
  EXPECT_NE(hatch.setPattern(OdDbHatch::kCustomDefined, L"no such pattern"), eOk);
  EXPECT_EQ(hatch.patternName(), L"NET");
  EXPECT_EQ(hatch.patternType(), OdDbHatch::kPreDefined);
  EXPECT_EQ(hatch.numPatternDefinitions(), 2);
}

TEST(Hatch, UserDefinedLines) {
  OdDbHatch hatch;
  hatch.appendLoop(OdDbHatch::kExternal, square, {});
  hatch.setPattern(OdDbHatch::kUserDefined, L"_U");
  hatch.setPatternSpace(0.01);
  hatch.setPatternAngle(0.3);
  EXPECT_NEAR(linesLength(hatch) * 0.01, 3.2 * 3.2, 0.02);
  hatch.setPatternDouble(true);
  EXPECT_NEAR(linesLength(hatch) * 0.01, 2 * 3.2 * 3.2, 0.04);
}

// The pattern goes with the area: the same number of lines, longer by the factor.
TEST(Hatch, TransformsWithItsPattern) {
  for (bool mirrored : {false, true}) {
    OdDbHatch hatch;
    addHalfDisc(hatch);
    // A bulge of 1 is a half circle, so two points make a full circle of radius 0.5. It lies
    // inside the half disc and is a hole: 2 pi less pi / 4.
    hatch.appendLoop(OdDbHatch::kDefault, {{0, 0.5}, {1, 0.5}}, {1, 1});
    hatch.setPattern(OdDbHatch::kPreDefined, L"ANSI33");
    hatch.setPatternScale(0.02);
    double before = linesLength(hatch), area = 0;
    hatch.getArea(area);
    EXPECT_NEAR(area, 2 * OdaPI - OdaPI / 4, 1e-9);
    // The rightmost matrix acts first: the mirroring, if any, then the scaling and the turn out of
    // the XY plane. Only the scaling changes lengths, so lines and pattern scale grow by 3.
    OdGeMatrix3d matrix = OdGeMatrix3d::rotation(1, {1, 2, 3}, {5, 5, 5}) * OdGeMatrix3d::scaling(3);
    if (mirrored) matrix = matrix * OdGeMatrix3d::mirroring(OdGePlane({0, 0, 0}, {1, 0.3, 0}));
    ASSERT_EQ(hatch.transformBy(matrix), eOk);
    EXPECT_NEAR(linesLength(hatch), 3 * before, 1e-6);
    EXPECT_NEAR(hatch.patternScale(), 0.06, 1e-12);
  }
}

TEST(Hatch, LinesStartAtTheOrigin) {
  OdDbHatch hatch;
  hatch.appendLoop(OdDbHatch::kExternal, square, {});
  hatch.setPattern(OdDbHatch::kPreDefined, L"LINE");  // one line, at the lower edge
  hatch.setOriginPoint({0, 2});
  OdGePoint2dArray starts, ends;
  hatch.getHatchLinesData(starts, ends);
  ASSERT_EQ(starts.size(), 1u);
  // The line has moved from the lower edge to the origin's height.
  EXPECT_EQ(starts[0].y, 2);
  hatch.transformBy(OdGeMatrix3d::translation({5, 5, 0}));
  // The origin moves along with the hatch: (0, 2) + (5, 5).
  EXPECT_TRUE(hatch.originPoint() == OdGePoint2d(5, 7));
  hatch.transformBy(OdGeMatrix3d::translation({-5, -7, 0}));
  const OdResBufList data = hatch.xData(L"ACAD");  // for other programs it stays, even if it is 0
  ASSERT_EQ(data.size(), 2u);
  // Item 0 is the name of the application, item 1 the point itself.
  EXPECT_TRUE(data[1].point() == OdGePoint3d::kOrigin);
}

TEST(Hatch, UnevenScaleMakesEllipses) {
  OdDbHatch hatch;
  // A circle of radius 1 made of two half circles. Bulges can only describe circular arcs, so
  // after the uneven scaling the loop needs real ellipses, with half axes of 3 and 2 and an area
  // of 6 pi.
  hatch.appendLoop(OdDbHatch::kExternal, {{-1, 0}, {1, 0}}, {1, 1});
  ASSERT_EQ(hatch.transformBy(OdGeMatrix3d::scaling(OdGeScale3d(3, 2, 1))), eOk);
  double area = 0;
  hatch.getArea(area);
  EXPECT_NEAR(area, 6 * OdaPI, 1e-9);
  OdGeExtents3d box;
  hatch.getGeomExtents(box);
  EXPECT_NEAR(box.maxPoint.x, 3, 1e-9);
}

TEST(Hatch, LoopsComeBackAsTheyWereGiven) {
  OdDbHatch hatch;
  hatch.appendLoop(OdDbHatch::kDerived, square, {});
  addHalfDisc(hatch);
  hatch.appendLoop(OdDbHatch::kDerived, square, {});
  int type = 0, seed = 0;
  OdGePoint2dArray points;
  OdGeDoubleArray bulges;
  OdArray<const OdGeCurve2d*> edges;
  OdArray<int> kinds;
  EXPECT_EQ(hatch.getLoopAt(0, type, points, bulges), eOk);
  EXPECT_EQ(points, square);
  // A loop given as points can be read only as points; asking for its edges fails.
  EXPECT_NE(hatch.getLoopAt(0, type, edges, kinds), eOk);
  EXPECT_EQ(hatch.getLoopAt(1, type, edges, kinds), eOk);
  // The kinds passed in by `addHalfDisc`: the arc, then the line.
  EXPECT_EQ(kinds, (OdArray<int>{2, 1}));
  EXPECT_EQ(hatch.getSeepPointIndex(2, seed), eOk);
  // Only derived loops have seed points and only they are counted, so loop 2 has index 1 and the
  // external loop between them has none.
  EXPECT_EQ(seed, 1);
  EXPECT_NE(hatch.getSeepPointIndex(1, seed), eOk);
}

namespace {
// Writes down each notice as a word, so that a test can compare both what was reported and how
// often.
struct Watcher final : OdDbEvalWatcherPE {
  std::string seen;
  void modified(OdDbHatch*, const OdDbObject* boundary) override {
    seen += boundary->isErased() ? "erased " : "changed ";
  }
  void modifiedItself(OdDbHatch*) override { seen += "itself "; }
  void evaluate(OdDbHatch*, const OdDbObjectIdArray&) override {}
};
}  // namespace

TEST(Hatch, EdgesOfOthersMayRunBackwards) {
  OdDbHatch hatch, read;
  OdDbHatch::Edges edges;
  // The second edge runs from (4, 4) to (4, 0), against the direction of the others, so ends and
  // starts do not meet.
  const OdGePoint2d ends[][2] = {{{0, 0}, {4, 0}}, {{4, 4}, {4, 0}}, {{4, 4}, {0, 4}}, {{0, 4}, {0, 0}}};
  for (const auto& [from, to] : ends) edges.push_back(std::make_unique<OdGeLineSeg2d>(from, to));
  hatch.appendLoop(OdDbHatch::kExternal, edges, OdArray<int>(4, int(OdDbHatch::kLine)));
  const OdResBufList groups = groupsOf(nullptr, [&](OdDbDxfFiler& filer) { hatch.dxfOutFields(filer); });
  // The reader has to turn that edge round for the loop to close and give 4 * 4.
  readGroups(nullptr, groups, [&](OdDbDxfFiler& filer) { read.dxfInFields(filer); });
  double area;
  ASSERT_EQ(read.getArea(area), eOk);
  EXPECT_NEAR(area, 16, 1e-9);
}

TEST(Hatch, ReportsChangesOfItsBoundary) {
  OdDbDatabase drawing;
  OdDbObjectId hatch, circle;
  {
    // The objects opened here are closed at the end of the block, before the changes below open
    // them again.
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    circle = space->appendOdDbEntity(std::make_unique<OdDbCircle>(OdGePoint3d(), OdGeVector3d(0, 0, 1), 1))->objectId();
    auto stored = space->appendOdDbEntity(std::make_unique<OdDbHatch>());
    hatch = stored->objectId();
    stored->appendLoop(OdDbHatch::kExternal, {{-1, 0}, {1, 0}}, {1, 1});
    stored->setAssociative(true);
    // This ties loop 0 to the circle. Without it the hatch would have no boundary object to hear
    // from.
    stored->setAssocObjIdsAt(0, {circle});
  }
  Watcher watcher;
  // The watcher is attached to the class, not to one hatch, and only by its address. It has to be
  // removed before the local variable goes, as the last line does.
  OdDbHatch::desc()->addX(OdDbEvalWatcherPE::desc(), &watcher);
  open<OdDbCircle>(circle, OdDb::kForWrite)->setRadius(2);
  // `exchange` also empties the record, so each check sees the notices of its own change only.
  EXPECT_EQ(std::exchange(watcher.seen, ""), "changed ");
  open<OdDbHatch>(hatch, OdDb::kForWrite)->setPatternAngle(1);
  EXPECT_EQ(std::exchange(watcher.seen, ""), "itself ");
  open<OdDbCircle>(circle, OdDb::kForWrite)->erase();
  EXPECT_EQ(std::exchange(watcher.seen, ""), "erased ");
  OdDbHatch::desc()->delX(OdDbEvalWatcherPE::desc());
}
