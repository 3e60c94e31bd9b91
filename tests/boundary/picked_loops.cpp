/*
 * Checks what picked points, selected objects and an existing hatch leave in CKvHatchLoopBuilder:
 * the answer to a pick, the loops with their islands and texts, and the outline entities drawn for
 * them. Tests draw a small plan, pick in it and compare the shown loops as one string made by
 * told. The builder keeps its loops from one pick to the next, so picking the same cell again
 * finds nothing new until clear or an undo takes them back.
 */
#include "boundary/picked_loops.h"

#include <random>

#include "annotation/feature_control_frame.h"
#include "annotation/hatch.h"
#include "annotation/linear_dimension.h"
#include "blocks/block_reference.h"
#include "boundary/loop_geometry.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "entities/arc.h"
#include "entities/text.h"
#include "tests/boundary/picking.h"

namespace {

// "type:edges:area" of each loop that is shown, "text" for a text.
std::string told(const CKvHatchLoopBuilder& builder) {
  std::string text;
  for (const auto& loop : builder.derivedLoops()) {
    if (!loop->isShown) continue;
    double area = 0;
    for (const auto& edge : loop->curves) area += edge->sweptArea({0, 0});
    char part[40];
    // The type is a sum of hatch flags: 5 is kExternal with kDerived, 20 is kOutermost with
    // kDerived, and 4 is kDerived alone.
    std::snprintf(part, sizeof part, "%d:%d:%.4g ", loop->loopType, loop->curves.length(), std::abs(area));
    text += loop->text ? "text " : part;
  }
  if (!text.empty()) text.pop_back();
  return text;
}

}  // namespace

TEST_F(Picking, FindsTheCellWithItsIslands) {
  const OdDbObjectId wall = rectangle(10, 10, 40, 30), column = circle(20, 20, 2);
  draw<OdDbText>(OdGePoint3d(30, 20, 0), L"Hall", OdDbObjectId(), 2);
  draw<OdDbText>(OdGePoint3d(60, 20, 0), L"Yard", OdDbObjectId(), 2);
  EXPECT_EQ(pick(12, 12), HatchPick::kDone);
  // The wall encloses 40 x 30 = 1200 and the circle 4 x pi = 12.57. Yard lies outside the wall and
  // is left out.
  EXPECT_EQ(told(builder), "5:4:1200 text 20:1:12.57");
  EXPECT_EQ(builder.derivedLoops()[0]->boundaryIds, OdDbObjectIdArray{wall});
  EXPECT_EQ(builder.derivedLoops()[2]->boundaryIds, OdDbObjectIdArray{column});
  // Four sides and the circle; the text gets no outline.
  EXPECT_EQ(outlines.length(), 5);

  EXPECT_EQ(pick(12, 14), HatchPick::kNothingNew) << "outlines bound nothing";
  EXPECT_EQ(pick(20, 20), HatchPick::kDone) << "the island is an area of its own now";
  // The circle is listed twice, as an island and as an area picked by itself, so equal curves
  // alone don't make a pick old.
  EXPECT_EQ(told(builder), "5:4:1200 text 4:1:12.57 20:1:12.57");
  EXPECT_EQ(pick(10, 20), HatchPick::kOnObject);
  EXPECT_EQ(pick(80, 80), HatchPick::kOutside);
  builder.clear();
  // The wall, the column and the two texts are left, as clear erases the outlines.
  EXPECT_EQ(objectCount(), 4);
}

// Of a dimension only the text counts, of a tolerance the frame.
TEST_F(Picking, LeavesAnnotationsFree) {
  rectangle(0, 0, 50, 40);
  // The dimension line runs at y = 30 from x = 5 to 45, right through the point picked below. If
  // it counted as an object, the pick would give kOnObject.
  auto dimension = std::make_unique<OdDbRotatedDimension>();
  dimension->setXLine1Point({5, 20, 0});
  dimension->setXLine2Point({45, 20, 0});
  dimension->setDimLinePoint({45, 30, 0});
  const OdDbObjectId measured = appendEntityToCurrentSpace(std::move(dimension));
  auto tolerance = std::make_unique<OdDbFcf>();
  tolerance->setText(L"0.1%%vA");
  tolerance->setLocation({10, 5, 0});
  // Stands the frame upright. The location is the middle of its lower end, so the frame grows up
  // from y = 5 and lies evenly about x = 10, which makes its least and greatest x add up to 20.
  tolerance->setOrientation(up, {0, 1, 0});
  appendEntityToCurrentSpace(std::move(tolerance));
  EXPECT_EQ(pick(10, 30), HatchPick::kDone) << "on the dimension line";
  EXPECT_EQ(told(builder), "5:4:2000 text text");
  const HatchLoopInfo &frame = *builder.derivedLoops()[1], &text = *builder.derivedLoops()[2];
  EXPECT_EQ(text.boundaryIds, OdDbObjectIdArray{measured});
  const OdGeBoundBlock2d box = curvesBoundBlock(loopEdgeCurves(frame, up));
  EXPECT_NEAR(box.minPoint.y, 5, 1e-9);
  EXPECT_NEAR(box.minPoint.x + box.maxPoint.x, 20, 1e-9);
}

// Two rooms below each other and one beside them, with doors from one to the next.
TEST_F(Picking, TellsTheRoomsOfAFloorPlan) {
  auto record = std::make_unique<OdDbBlockTableRecord>();
  record->setName(L"DOOR");
  auto door = curDatabase()->getBlockTable(OdDb::kForWrite)->add(std::move(record));
  // The hinge is at the origin and the leaf ends at (0, 0.9); the swing runs from (0.9, 0) to that
  // end.
  door->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(0, 0.9, 0)));
  door->appendOdDbEntity(std::make_unique<OdDbArc>(OdGePoint3d(), up, 0.9, 0, OdaPI2));
  const OdDbObjectId doorId = door->objectId();
  // The block is closed before the references to it are drawn, and its id is taken while it is
  // still open.
  door.close();

  // The outer face of the walls, then the inner one 0.3 further in. The partitions are 0.1 thick,
  // with doorways from y = 2 to 2.9 in the upright one and from x = 3 to 3.9 in the level one.
  rectangle(0, 0, 12, 8);
  rectangle(0.3, 0.3, 11.4, 7.4);
  line(6, 0.3, 6, 2);
  line(6, 2, 6.1, 2);
  line(6.1, 2, 6.1, 0.3);
  line(6, 7.7, 6, 2.9);
  line(6, 2.9, 6.1, 2.9);
  line(6.1, 2.9, 6.1, 7.7);
  line(0.3, 4, 3, 4);
  line(3, 4, 3, 4.1);
  line(3, 4.1, 0.3, 4.1);
  line(6, 4, 3.9, 4);
  line(3.9, 4, 3.9, 4.1);
  line(3.9, 4.1, 6, 4.1);
  // The leaf closes the doorway at x = 6.1. The swing ends free at (7, 2), so it bounds nothing
  // and the living room stays whole.
  draw<OdDbBlockReference>(OdGePoint3d(6.1, 2, 0), doorId);
  // Here the leaf stands open at x = 3, so the doorway belongs to the kitchen, and only the swing
  // parts it from the room above.
  draw<OdDbBlockReference>(OdGePoint3d(3, 4.1, 0), doorId);
  rectangle(9, 4, 0.4, 0.4);
  circle(9, 6, 0.25);
  draw<OdDbText>(OdGePoint3d(1.5, 2, 0), L"Kitchen", OdDbObjectId(), 0.35);
  look({6, 4}, 10);

  // The kitchen has 5.7 x 3.7 = 21.09, two doorways of 0.09 each and a quarter circle of 0.636,
  // together 21.91. The living room has 5.6 x 7.4 = 41.44, and its left side counts as three
  // edges: wall, leaf, wall. The wall has 0.1 x 1.7 = 0.17.
  const struct {
    const char* room;
    OdGePoint2d point;
    const char* expected;
  } picks[] = {
      {"kitchen, with both doorways and the swing of a door", {1, 1}, "5:13:21.91 text"},
      {"living room with columns", {7, 4}, "5:6:41.44 20:4:0.16 20:1:0.1963"},
      {"wall between them", {6.05, 1}, "5:4:0.17"},
  };
  for (const auto& c : picks) {
    EXPECT_EQ(pick(c.point.x, c.point.y), HatchPick::kDone) << c.room;
    EXPECT_EQ(told(builder), c.expected) << c.room;
    builder.clear();
  }
}

TEST_F(Picking, GapsCloseWithinTheTolerance) {
  line(10, 10, 50, 10);
  // Starts 0.5 above the end of the first line, so the tolerances below lie just under and just
  // over the gap.
  line(50, 10.5, 50, 40);
  line(50, 40, 10, 40);
  line(10, 40, 10, 10);
  for (auto [gap, expected] :
       {std::pair{0.0, HatchPick::kOutside}, {0.49, HatchPick::kOutside}, {0.51, HatchPick::kDone}}) {
    const TemporaryVariable tolerance(L"HPGAPTOL", gap);
    EXPECT_EQ(pick(30, 30), expected) << gap;
  }
  // The fifth edge bridges the gap. The picks that failed left no loops behind.
  EXPECT_EQ(told(builder), "5:5:1200");
}

// Only objects near the point are looked at, yet the loops are those of the whole drawing.
TEST_F(Picking, FarObjectsMakeNoDifference) {
  // A fixed seed makes the run repeatable. The expected loops are worked out from the same
  // drawing, not written down.
  std::mt19937 random(7);
  auto number = [&](double lo, double hi) { return std::uniform_real_distribution<>(lo, hi)(random); };
  OdDbObjectIdArray all;
  for (int i = 0; i < 400; ++i) {
    // One object in twenty may be up to 60 in size instead of 12, so that some boundaries of a
    // cell belong to objects that start far from the point.
    const double x = number(0, 100), y = number(0, 100), size = number(1, i % 20 ? 12 : 60);
    if (i % 3 == 0) {
      all.append(circle(x, y, size / 4));
    } else if (i % 3 == 1) {
      all.append(rectangle(x, y, size, size / 2));
    } else {
      all.append(line(x, y, x + size, y + number(-size, size)));
    }
  }
  auto record = std::make_unique<OdDbBlockTableRecord>();
  record->setName(L"LINES");
  auto block = curDatabase()->getBlockTable(OdDb::kForWrite)->add(std::move(record));
  for (int i = 0; i < 60; ++i) {
    const OdGePoint3d from(number(0, 50), number(0, 50), 0);
    block->appendOdDbEntity(std::make_unique<OdDbLine>(from, from + OdGeVector3d(number(1, 20), number(-9, 9), 0)));
  }
  auto reference = std::make_unique<OdDbBlockReference>(OdGePoint3d(50, 0, 0), block->objectId());
  block.close();
  // Turned and stretched, so the lines lie elsewhere in the drawing than in their block.
  reference->setRotation(0.5);
  reference->setScaleFactors(OdGeScale3d(1, 2, 1));
  all.append(appendEntityToCurrentSpace(std::move(reference)));

  int cells = 0;
  for (double gap : {0.0, 0.4}) {
    // Set before either search runs, as both have to close the same gaps.
    const TemporaryVariable tolerance(L"HPGAPTOL", gap);
    // The yardstick: it takes all objects at once, is evaluated once for each gap and then answers
    // for each point.
    CKvBoundLoopBuilder whole(false, true);
    whole.prepare(up);
    whole.addObjects(all);
    whole.evaluateHatch();
    for (int i = 0; i < 100; ++i) {
      const OdGePoint2d point(number(0, 100), number(0, 100));
      HatchLoopList expected;
      whole.getLoopsAtPoint(point, expected);
      const HatchPick result = pick(point.x, point.y);
      if (result == HatchPick::kOnObject) continue;  // within a pixel
      EXPECT_EQ(result == HatchPick::kDone, !expected.empty());
      // ASSERT, since the loop below reads both lists with the same index. The order of the loops
      // has to agree too.
      ASSERT_EQ(builder.derivedLoops().size(), expected.size()) << point.x << " " << point.y << " " << gap;
      for (size_t k = 0; k < expected.size(); ++k) {
        EXPECT_TRUE(isSameHatchLoop(*expected[k], builder.derivedLoops()[k].get()));
      }
      cells += result == HatchPick::kDone;
      // Without this the next pick would add to these loops, and the sizes would no longer match.
      builder.clear();
    }
  }
  // More than half of the 200 points have to lie in a cell, so the test can't pass by finding
  // nothing.
  EXPECT_GT(cells, 100);
}

TEST_F(Picking, LooksBeyondTheScreen) {
  line(0, 0, 400, 0);
  line(400, 0, 400, 300);
  line(400, 300, 0, 300);
  line(0, 300, 0, 0);
  circle(350, 250, 5);
  EXPECT_EQ(pick(50, 50), HatchPick::kDone);
  // 400 x 300 is 120000, which %.4g prints as 1.2e+05.
  EXPECT_EQ(told(builder), "5:4:1.2e+05 20:1:78.54");
  builder.clear();
  // No object reaches into this small view, so a pick inside it gives up. The last point lies in
  // the same large cell but outside the view, and there the search succeeds.
  look({150, 150}, 1);
  EXPECT_EQ(pick(150, 150), HatchPick::kEmptyScreen);
  EXPECT_EQ(pick(350, 20), HatchPick::kDone) << "a typed point";
}

TEST_F(Picking, WorksInATurnedUcs) {
  // The y axis leans by 45 degrees. With its origin at (50, 50, 10) the plane passes about 28.3
  // from the world's origin, and the outlines have to keep that distance.
  const OdGeVector3d x(1, 0, 0), y = OdGeVector3d(0, 1, 1).normal();
  const OdGeMatrix3d ucs = OdGeMatrix3d::coordSystem({50, 50, 10}, x, y, x.crossProduct(y));
  kvedSetCurrentUCS(ucs);
  const OdGePoint3d corners[] = {ucs * OdGePoint3d(0, 0, 0), ucs * OdGePoint3d(20, 0, 0), ucs * OdGePoint3d(0, 10, 0)};
  for (int i = 0; i < 3; ++i) draw<OdDbLine>(corners[i], corners[(i + 1) % 3]);
  EXPECT_EQ(builder.pickHatchPoint(ucs * OdGePoint3d(2, 2, 0), ucsNormalVector(), outlines, false), HatchPick::kDone);
  // Half of 20 x 10, measured in the plane; seen from above it would be 70.7.
  EXPECT_EQ(told(builder), "5:3:100");
  for (OdDbObjectId id : outlines) {
    const OdGePoint3d start = open<OdDbLine>(id)->startPoint();
    EXPECT_TRUE(
        std::any_of(corners, corners + 3, [&](const OdGePoint3d& p) { return p.isEqualTo(start, OdGeTol(1e-9)); }));
  }
}

TEST_F(Picking, KeepsToTheBoundarySet) {
  const OdDbObjectId wall = rectangle(10, 10, 40, 30);
  // Cuts the wall's 1200 into two halves of 600 wherever it counts.
  line(30, 0, 30, 60);
  builder.setBoundarySet({wall});
  EXPECT_EQ(pick(20, 20), HatchPick::kDone);
  EXPECT_EQ(told(builder), "5:4:1200");
  EXPECT_EQ(pick(30, 20), HatchPick::kOutside) << "on an object that does not count";
  builder.clear();
  EXPECT_EQ(pick(20, 20), HatchPick::kDone) << "the set outlives a run";
  for (bool limited : {false, true, false}) {  // as the dialog switches it
    // The set is kept while it is switched off, so true brings it back without another
    // setBoundarySet.
    builder.setUseBoundarySet(limited);
    builder.clear();
    EXPECT_EQ(pick(20, 20), HatchPick::kDone);
    EXPECT_EQ(told(builder), limited ? "5:4:1200" : "5:4:600");
  }
  // Lacks 0.04 of a turn, which at radius 10 leaves a gap of 0.4.
  const OdDbObjectId bent = draw<OdDbArc>(OdGePoint3d(70, 70, 0), up, 10, 0.04, Oda2PI);
  builder.setBoundarySet({bent});
  EXPECT_EQ(pick(70, 70), HatchPick::kOutside);
  // The set isn't given again, so nothing worked out for it under the old tolerance may still be
  // used.
  const TemporaryVariable tolerance(L"HPGAPTOL", 1.0);
  EXPECT_EQ(pick(70, 70), HatchPick::kDone) << "the set stays, the tolerance is new";
}

TEST_F(Picking, LinesMaySlopeALittle) {
  // The sides rise by at most 0.02 over 30 or more and still count as level.
  const OdGePoint3d corners[] = {{10, 10, 0}, {50, 10, 0.01}, {50, 40, 0}, {10, 40, 0.02}};
  for (int i = 0; i < 4; ++i) draw<OdDbLine>(corners[i], corners[(i + 1) % 4]);
  // Rises 20 over a length of 50 and is left out; otherwise it would cut the rectangle into two
  // triangles of 600.
  draw<OdDbLine>(OdGePoint3d(10, 10, 0), OdGePoint3d(50, 40, 20));  // the edge of a roof
  EXPECT_EQ(pick(30, 30), HatchPick::kDone);
  EXPECT_EQ(told(builder), "5:4:1200");
}

// Around a point between a frame and what lies in it.
TEST_F(Picking, TellsTheOutlineOfObjects) {
  const OdDbObjectIdArray objects{rectangle(10, 10, 30, 30), rectangle(30, 30, 20, 20), circle(20, 20, 5),
                                  rectangle(0, 0, 60, 60)};
  builder.addBoundaryObjects(objects, up);
  EXPECT_EQ(builder.findLoopsAtPoint({5, 5, 0}, up, 0, outlines, true, true), HatchPick::kDone);
  // The two squares overlap by 10 x 10, so their common outline has 900 + 400 - 100 = 1200 and
  // eight edges. The circle inside them and the frame around them aren't among the shown loops.
  EXPECT_EQ(told(builder), "20:8:1200");
}

TEST_F(Picking, TakesTheNearestLoopAlone) {
  rectangle(10, 10, 80, 80);
  circle(50, 50, 5);
  builder.setLoopChoiceNearestEdge();
  // The left side is 2 away. The circle isn't listed as an island here, unlike in a plain pick.
  EXPECT_EQ(pick(12, 50), HatchPick::kDone);
  EXPECT_EQ(told(builder), "5:4:6400");
  EXPECT_EQ(pick(43, 50), HatchPick::kOutsideNearest) << "nearest to the circle, but outside of it";
  // Takes the rectangle back, so that the last pick can find it as new.
  builder.clear();
  builder.setLoopChoiceAlongRay(0);
  EXPECT_EQ(pick(43, 50), HatchPick::kOutsideNearest);
  // Straight up from x = 43 the ray passes beside the circle, which starts at x = 45, and meets
  // the top side. To the right it met the circle first.
  builder.setLoopChoiceAlongRay(OdaPI2);
  EXPECT_EQ(pick(43, 50), HatchPick::kDone);
  EXPECT_EQ(told(builder), "5:4:6400");
}

TEST_F(Picking, EveryStepCanBeTakenBack) {
  rectangle(10, 10, 40, 30);
  const OdDbObjectId other = circle(80, 80, 5), drawn = circle(80, 20, 5);
  EXPECT_FALSE(builder.undoLastAdd());
  pick(20, 20);
  // An id given twice counts once, and adding it again later is no step at all.
  EXPECT_TRUE(builder.addSelectedObjects({other, other}));
  EXPECT_FALSE(builder.addSelectedObjects({other}));
  builder.addDrawnBoundaries({drawn}, false);
  builder.addDrawnBoundaries({drawn}, false);
  EXPECT_EQ(builder.undoableAddCount(), 3);
  EXPECT_EQ(builder.activeBoundaryCount(), 3);

  const OdDbObjectId outline = outlines.first();
  // One outline stands for its whole loop, so removing it takes all four sides out and a second
  // call finds nothing to remove.
  for (OdDbObjectId id : {other, drawn, outline}) EXPECT_TRUE(builder.removeBoundaryObject(id));
  EXPECT_FALSE(builder.removeBoundaryObject(outline));
  EXPECT_EQ(builder.activeBoundaryCount(), 0);
  // A removed outline is only hidden, not erased, so that the undo can show it again.
  EXPECT_EQ(open<OdDbEntity>(outline)->visibility(), OdDb::kInvisible);
  // Brings back the last one removed, the picked loop; the two circles stay out until
  // undoAllRemoves.
  EXPECT_TRUE(builder.undoLastRemove());
  EXPECT_EQ(told(builder), "5:4:1200");
  EXPECT_EQ(open<OdDbEntity>(outline)->visibility(), OdDb::kVisible);
  builder.undoAllRemoves();
  EXPECT_EQ(builder.activeBoundaryCount(), 3);

  // Steps go back in reverse order: first the drawn circle, then the selected one, which leaves
  // the pick.
  builder.undoLastAdd();
  builder.undoLastAdd();
  EXPECT_EQ(builder.activeBoundaryCount(), 1);
  builder.undoAddsToMark();
  EXPECT_EQ(told(builder), "");
  EXPECT_EQ(pick(20, 20), HatchPick::kDone) << "what was taken back is new again";
  builder.clear();
  // A drawn boundary is erased in the end, while the selected circle stays in the drawing along
  // with the rectangle.
  EXPECT_TRUE(drawn.isErased());
  EXPECT_EQ(objectCount(), 2);
}

TEST_F(Picking, EditsTheLoopsOfAHatch) {
  rectangle(10, 10, 40, 30);
  circle(20, 20, 3);
  OdDbHatch hatch;
  // The same rectangle as drawn, but from the upper right corner and clockwise; the circle follows
  // as two half circles. The pick below still has to recognise both.
  hatch.appendLoop(OdDbHatch::kExternal | OdDbHatch::kDerived, {{50, 40}, {50, 10}, {10, 10}, {10, 40}}, {});
  hatch.appendLoop(OdDbHatch::kOutermost | OdDbHatch::kDerived, {{23, 20}, {17, 20}, {23, 20}}, {1, 1, 1});
  builder.loadHatchLoops(hatch, 0, outlines);
  EXPECT_EQ(outlines.length(), 5);
  // Loaded loops are the starting point and no step of their own, so undoAddsToMark below leaves
  // these two in place.
  EXPECT_EQ(builder.undoableAddCount(), 0);
  EXPECT_EQ(pick(12, 20), HatchPick::kNothingNew);
  EXPECT_FALSE(builder.boundariesChanged());
  rectangle(60, 10, 20, 20);
  EXPECT_EQ(pick(65, 15), HatchPick::kDone);
  EXPECT_TRUE(builder.boundariesChanged());
  builder.undoAddsToMark();
  // Adding a loop and taking it back counts as no change to the loaded loops.
  EXPECT_FALSE(builder.boundariesChanged());
  EXPECT_EQ(builder.activeBoundaryCount(), 2);
  builder.removeBoundaryObject(outlines.first());
  EXPECT_TRUE(builder.boundariesChanged());
}
