/*
 * Checks which loops CKvBoundLoopBuilder finds in drawn entities, by writing them as a short
 * string and comparing it with the expected one. Each test runs in a fresh document that the
 * fixture opens and closes; its helpers append entities to the current space and hand on their
 * ids. loopsOf takes such ids through the order that the builder needs: prepare with the normal of
 * the plane, addObjects, evaluateHatch, then getAllLoops. Tests of the boundary set, the outer
 * loops or the listener drive a builder themselves.
 */
#include "boundary/loop_finder.h"

#include <gtest/gtest.h>

#include "app/command_services.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "blocks/minsert_block.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "editor/document.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/face.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/ray.h"
#include "entities/solid.h"
#include "entities/spline.h"
#include "entities/text.h"
#include "entities/xline.h"
#include "images/raster_definition.h"
#include "images/raster_image.h"
#include "solids/region.h"

namespace {

const OdGeVector3d up(0, 0, 1), east(1, 0, 0);

struct LoopBuilder : testing::Test {
  // The helpers below draw into the current document, so it has to be open before a test body
  // runs.
  LoopBuilder() { kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test"); }
  ~LoopBuilder() override { kvDocManagerPtr()->close(kvDocManagerPtr()->curDocument()); }

  template <class T, class... A>
  OdDbObjectId draw(A&&... arguments) {
    return appendEntityToCurrentSpace(std::make_unique<T>(std::forward<A>(arguments)...));
  }
  OdDbObjectId line(double x1, double y1, double x2, double y2, double z = 0) {
    return draw<OdDbLine>(OdGePoint3d(x1, y1, z), OdGePoint3d(x2, y2, z));
  }
  // The points are coordinates in the plane of the normal, not world coordinates. The bulge goes
  // to each vertex, so it bends the closing edge as well. With bulge 1 an edge is a half circle:
  // {1, 2} and {3, 2} give two halves of radius 1, a circle of area 3.142.
  OdDbObjectId polyline(const OdGePoint2dArray& points, const OdGeVector3d& normal = up, double bulge = 0) {
    auto made = std::make_unique<OdDbPolyline>();
    for (int i = 0; i < points.length(); ++i) made->addVertexAt(i, points[i], bulge);
    made->setNormal(normal);
    made->setClosed(true);
    return appendEntityToCurrentSpace(std::move(made));
  }
  OdDbObjectId square(double x, double y, double side, const OdGeVector3d& normal = up) {
    return polyline({{x, y}, {x + side, y}, {x + side, y + side}, {x, y + side}}, normal);
  }
  // Names the blocks B1, B2 and so on, so that several blocks in one test don't clash. The block
  // becomes the owner of the entities, so a caller has to move its array in.
  OdDbObjectId blockOf(OdArray<std::unique_ptr<OdDbEntity>> entities) {
    auto record = std::make_unique<OdDbBlockTableRecord>();
    record->setName(L"B" + std::to_wstring(++blocks));
    auto block = curDatabase()->getBlockTable(OdDb::kForWrite)->add(std::move(record));
    for (auto& entity : entities) block->appendOdDbEntity(std::move(entity));
    return block->objectId();
  }
  int blocks = 0;
};

// Adds the signed area that each edge sweeps as seen from the origin and drops the sign only at
// the end, so the direction of the loop doesn't matter. For the square from (0, 0) to (4, 4) the
// two sides on the axes give 0 and the others 8 each, 16 in all.
double areaOf(const HatchLoopInfo& loop) {
  double area = 0;
  for (const auto& edge : loop.curves) area += edge->sweptArea({0, 0});
  return std::abs(area);
}
// "edges:area" of each loop, "edges:open", "text".
std::string told(const HatchLoopList& loops) {
  std::string text;
  for (const auto& loop : loops) {
    char part[40];
    // The format for open loops has no place for the area; the extra argument is evaluated and
    // ignored.
    std::snprintf(part, sizeof part, loop->isClosed ? "%d:%.4g " : "%d:open ", loop->curves.length(), areaOf(*loop));
    text += loop->text ? "text " : part;
  }
  // Each part ends in a space, and the last one goes. pop_back on an empty string is undefined,
  // hence the check.
  if (!text.empty()) text.pop_back();
  return text;
}
// Uses a new builder for each call, so nothing carries over from one expectation to the next. The
// checks inside are EXPECT because ASSERT returns without a value, which a function that returns a
// string can't do.
std::string loopsOf(const OdDbObjectIdArray& ids, bool planar, const OdGeVector3d& normal = up, bool simple = false) {
  CKvBoundLoopBuilder builder(simple, planar);
  builder.prepare(normal);
  EXPECT_TRUE(builder.addObjects(ids));
  EXPECT_EQ(builder.evaluateHatch(), RTNORM);
  HatchLoopList loops;
  builder.getAllLoops(loops);
  return told(loops);
}

}  // namespace

// Planar: whatever lies parallel to the plane, cut where it crosses. Otherwise everything as it is seen from above.
TEST_F(LoopBuilder, TakesEveryKindOfObject) {
  const OdDbObjectId frame = square(0, 0, 4);
  // The objects of all cases are in the drawing at the same time, but only the ids passed on
  // count, so each case sees the frame and its own object.
  auto with = [&](OdDbObjectId id) { return OdDbObjectIdArray{frame, id}; };
  const OdGeVector3d tilted = OdGeVector3d(0, 1, 1).normal();
  // The outline stays open while the region is made, as the temporary lives to the end of the
  // statement.
  auto region = [&](OdDbObjectId outline) {
    OdArray<std::unique_ptr<OdDbRegion>> regions;
    OdDbRegion::createFromCurves({open<OdDbEntity>(outline).get()}, regions);
    return appendEntityToCurrentSpace(std::move(regions[0]));
  };
  // Evenly spaced in x and symmetric about (2, 1), so within the square the curve rises above y =
  // 1 as much as it dips below. It cuts off the same 4 and 12 as a straight line would.
  const OdGePoint3dArray wave{{-1, 1, 0}, {1, 3, 0}, {3, -1, 0}, {5, 1, 0}};
  const struct {
    const char* what;
    OdDbObjectId id;
    // A cut at y = 1 turns the square of 16 into 4 x 1 and 4 x 3. Seen from above, a tilt of 45
    // degrees shrinks areas by 0.7071: the circle of 3.142 becomes 2.221. The tilted ellipse and
    // the spline in space are taken in planar mode too, the ellipse with 3.142 x 0.5 x 0.7071 =
    // 1.111. Rays and construction lines show only through their cuts.
    const char *planar, *whole;
  } cases[] = {
      {"a line across, higher up", line(-1, 1, 5, 1, 7), "4:4 4:12", "4:16 1:open"},
      {"a tilted line", draw<OdDbLine>(OdGePoint3d(-1, 1, 0), OdGePoint3d(5, 1, 9)), "4:16", "4:16 1:open"},
      {"a ray", draw<OdDbRay>(OdGePoint3d(-1, 1, 0), east), "4:4 4:12", "4:16"},
      {"a construction line", draw<OdDbXline>(OdGePoint3d(9, 1, 0), east), "4:4 4:12", "4:16"},
      {"a circle", draw<OdDbCircle>(OdGePoint3d(2, 2, 0), up, 1), "4:16 1:3.142", "4:16 1:3.142"},
      {"a tilted circle", draw<OdDbCircle>(OdGePoint3d(2, 2, 0), tilted, 1), "4:16", "4:16 1:2.221"},
      {"a circle seen from its edge", draw<OdDbCircle>(OdGePoint3d(2, 2, 0), east, 1), "4:16", "4:16"},
      {"a half circle seen from its edge", draw<OdDbArc>(OdGePoint3d(2, 2, 0), east, 1, 0, OdaPI), "4:16",
       "4:16 1:open"},
      {"a tilted ellipse", draw<OdDbEllipse>(OdGePoint3d(2, 2, 0), tilted, east, 0.5), "4:16 1:1.111", "4:16 1:1.111"},
      {"a spline across", draw<OdDbSpline>(3, false, false, false, wave, OdGeDoubleArray{0, 0, 0, 0, 1, 1, 1, 1}),
       "4:4 4:12", "4:16 1:open"},
      {"a spline in space",
       draw<OdDbSpline>(3, false, false, false, OdGePoint3dArray{{-1, 1, 0}, {1, 3, 5}, {3, -1, 7}, {5, 1, 1}},
                        OdGeDoubleArray{0, 0, 0, 0, 1, 1, 1, 1}),
       "4:4 4:12", "4:16 1:open"},
      {"a rounded polyline", polyline({{1, 2}, {3, 2}}, up, 1), "4:16 2:3.142", "4:16 2:3.142"},
      {"a tilted polyline", square(1, 1, 1, tilted), "4:16", "4:16 4:0.7071"},
      {"an old polyline",
       draw<OdDb2dPolyline>(OdDb::k2dSimplePoly, OdGePoint3dArray{{1, 1, 0}, {2, 1, 0}, {2, 2, 0}}, 5, true),
       "4:16 3:0.5", "4:16 3:0.5"},
      {"a polyline in space: its level parts",
       draw<OdDb3dPolyline>(OdDb::k3dSimplePoly, OdGePoint3dArray{{-1, 1, 0}, {5, 1, 0}, {5, 2, 9}, {5, 3, 9}}),
       "4:4 4:12", "4:16 3:open"},
      {"a face", draw<OdDbFace>(OdGePoint3d(1, 1, 0), OdGePoint3d(2, 1, 0), OdGePoint3d(2, 2, 0), OdGePoint3d(1, 2, 0)),
       "4:16 4:1", "4:16 4:1"},
      {"a region", region(square(1, 1, 2)), "4:16 4:4", "4:16 4:4"},
      {"a text", draw<OdDbText>(OdGePoint3d(1, 1, 0), L"Hall"), "4:16 text", "4:16 text"},
      {"a solid",
       draw<OdDbSolid>(OdGePoint3d(1, 1, 0), OdGePoint3d(2, 1, 0), OdGePoint3d(1, 2, 0), OdGePoint3d(2, 2, 0)), "4:16",
       "4:16 text"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(loopsOf(with(c.id), true), c.planar) << c.what;
    EXPECT_EQ(loopsOf(with(c.id), false), c.whole) << c.what;
  }
}

// Parts of blocks count where they show, and stand for the outermost reference.
TEST_F(LoopBuilder, LooksIntoBlocks) {
  OdArray<std::unique_ptr<OdDbEntity>> parts;
  parts.append(std::make_unique<OdDbCircle>(OdGePoint3d(), up, 1));
  parts.append(std::make_unique<OdDbText>(OdGePoint3d(), L"7"));
  const OdDbObjectId inner = blockOf(std::move(parts));
  // Puts the unit circle at (5, 0) of the outer block and makes it an ellipse. With the outer
  // reference at (10, 10) its centre is (15, 10), its half axes are 2 and 1 and its area is 6.283.
  auto nested = std::make_unique<OdDbBlockReference>(OdGePoint3d(5, 0, 0), inner);
  nested->setScaleFactors(OdGeScale3d(2, 1, 1));
  // Would add a loop of area 254.5 around the ellipse if invisible parts counted.
  auto hidden = std::make_unique<OdDbCircle>(OdGePoint3d(), up, 9);
  hidden->setVisibility(OdDb::kInvisible);
  // A moved-from array has no promised content, so it is emptied before it is filled again.
  parts.clear();
  parts.append(std::move(nested));
  parts.append(std::move(hidden));
  const OdDbObjectId outer = draw<OdDbBlockReference>(OdGePoint3d(10, 10, 0), blockOf(std::move(parts)));

  CKvBoundLoopBuilder builder(false, true);
  builder.prepare(up);
  builder.addObjects({outer});
  builder.evaluateHatch();
  HatchLoopList loops;
  builder.getAllLoops(loops);
  ASSERT_EQ(told(loops), "1:6.283 text");
  // The right end of the ellipse, 15 + 2; without the scaling it would lie at x = 16.
  EXPECT_TRUE(loops[0]->curves[0]->isOn({17, 10})) << "stretched twice as wide";
  for (const auto& loop : loops) EXPECT_EQ(loop->boundaryIds, OdDbObjectIdArray{outer});

  // Circles of radius 1 at a spacing of 5 don't touch, so three rows give three separate loops.
  // The texts come after all the circles, not each after the circle of its own row.
  auto rows = std::make_unique<OdDbMInsertBlock>();
  rows->setBlockTableRecord(inner);
  rows->setNumRows(3);
  rows->setRowSpacing(5);
  EXPECT_EQ(loopsOf({appendEntityToCurrentSpace(std::move(rows))}, true), "1:3.142 1:3.142 1:3.142 text text text");
}

TEST_F(LoopBuilder, KeepsABoxForEachLineOfText) {
  auto text = std::make_unique<OdDbMText>();
  // \P starts a new paragraph, so this text has two lines and gets two boxes, or one box for the
  // whole when the builder is simple.
  text->setContents(L"Kitchen\\P12 m2");
  text->setTextHeight(1);
  const OdDbObjectId id = appendEntityToCurrentSpace(std::move(text));
  EXPECT_EQ(loopsOf({id}, true), "text text");
  EXPECT_EQ(loopsOf({id}, true, up, true), "text") << "simple";
}

TEST_F(LoopBuilder, AttributesShowAsAttmodeSays) {
  // The block is empty, so each text in the results comes from an attribute.
  const OdDbObjectId reference = draw<OdDbBlockReference>(OdGePoint3d(), blockOf({}));
  for (bool invisible : {false, true}) {
    auto attribute = std::make_unique<OdDbAttribute>(OdGePoint3d(), L"12", L"NUMBER");
    attribute->setInvisible(invisible);
    open<OdDbBlockReference>(reference, OdDb::kForWrite)->appendAttribute(std::move(attribute));
  }
  // 0 shows no attribute, 1 the one that isn't invisible, 2 both. Naming std::pair in the first
  // element gives the whole list its type.
  for (auto [mode, expected] : {std::pair{0, ""}, {1, "text"}, {2, "text text"}}) {
    const TemporaryVariable shown(L"ATTMODE", mode);
    EXPECT_EQ(loopsOf({reference}, true), expected) << mode;
  }
}

TEST_F(LoopBuilder, TakesFramesThatShow) {
  auto image = std::make_unique<OdDbRasterImage>();
  // A corner and the two sides as vectors, 3 and 2 long, which makes a frame of area 6.
  image->setOrientation({1, 1, 0}, {3, 0, 0}, {0, 2, 0});
  EXPECT_EQ(loopsOf({appendEntityToCurrentSpace(std::move(image))}, true), "4:6");
  auto wipeout = std::make_unique<OdDbWipeout>();
  wipeout->setOrientation({1, 1, 0}, {3, 0, 0}, {0, 2, 0});
  const OdDbObjectId id = appendEntityToCurrentSpace(std::move(wipeout));
  EXPECT_EQ(loopsOf({id}, true), "4:6");
  // The frame is switched off for the drawing through this dictionary entry, not on the wipeout
  // itself.
  auto hidden = std::make_unique<OdDbWipeoutVariables>();
  hidden->setShowFrame(false);
  curDatabase()->getNamedObjectsDictionary(OdDb::kForWrite)->setAt(L"ACAD_WIPEOUT_VARS", std::move(hidden));
  EXPECT_EQ(loopsOf({id}, true), "");
  // In the boundary set the wipeout counts even with its frame hidden. edgeCount is read without
  // evaluateHatch, and the frame counts as one edge there, not as four sides.
  CKvBoundLoopBuilder builder(false, true);
  builder.setBoundarySet({id});
  builder.prepare(up);
  builder.addObjects({id});
  EXPECT_EQ(builder.edgeCount(), 1);
}

TEST_F(LoopBuilder, WorksInAnyPlane) {
  const OdGeVector3d tilted = OdGeVector3d(1, 2, 3).normal();
  // The third square has the normal up and isn't parallel to the plane, so it is left out. Areas
  // are measured in the plane itself, so 16 and 1 aren't foreshortened.
  EXPECT_EQ(loopsOf({square(0, 0, 4, tilted), square(1, 1, 1, tilted), square(2, 2, 1)}, true, tilted), "4:16 4:1");
}

TEST_F(LoopBuilder, TellsTheOuterLoopsOfEverything) {
  CKvBoundLoopBuilder builder(false, true);
  builder.prepare(up);
  // The line starts at a corner of the first square and ends free at (8, 0), so it bounds nothing.
  builder.addObjects({square(0, 0, 4), square(1, 1, 1), square(9, 9, 2), line(4, 0, 8, 0)});
  // Follows addObjects, and the frame itself isn't among the loops returned.
  builder.addExtentsFrame();
  EXPECT_EQ(builder.evaluateHatch(), RTNORM);
  HatchLoopList loops;
  EXPECT_TRUE(builder.getOuterLoops(loops));
  EXPECT_EQ(told(loops), "4:16 4:4 4:1") << "and then what lies in them";
}

TEST_F(LoopBuilder, AsksBeforeLargeSelections) {
  struct Careful : BLBuilderListener {
    bool confirmLargeSelection(int count) override {
      told = count;
      return false;
    }
    int told = 0;
  } careful;
  CKvBoundLoopBuilder builder(false, true);
  EXPECT_EQ(builder.evaluateHatch(), RTERROR) << "without a hatch builder";
  builder.prepare(up);
  builder.addObjects({square(0, 0, 4), line(0, 0, 1, 1)});
  // The builder gets only the address; careful is declared before it and so outlives it.
  builder.setListener(&careful);
  EXPECT_EQ(builder.evaluateHatch(true), RTCAN);
  // The square counts as one, not as four sides, and the line is the second.
  EXPECT_EQ(careful.told, 2);
  // Without the argument the listener's refusal doesn't stop the run.
  EXPECT_EQ(builder.evaluateHatch(), RTNORM) << "nobody is there to answer";
}
