/*
 * Builds associative arrays in a drawing, changes their parameters, sources or paths, and compares
 * where the items stand afterwards. make creates an array and its action body, whose ids the
 * fixture keeps; set changes one parameter and evaluates the network, which rebuilds the items;
 * seen explodes the reference into a text of positions. ArraysAlongPaths adds a path and an
 * evaluate step for changes made to the entities themselves. Positions are listed item by item, so
 * the expected texts check order as well as place.
 */
#include "blocks/associative_array.h"

#include <filesystem>

#include "blocks/block_reference.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/id_mapping.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/point.h"
#include "entities/polyline3d.h"
#include "geometry/curve3d.h"
#include "tests/entities/drawing_test.h"

namespace {

using Body = OdDbAssocArrayActionBody;

struct AssociativeArrays : DrawingTest {
  OdDbObjectId array, body;

  // The raw pointer passes to a unique_ptr here, so callers hand over a new object and may not use
  // it afterwards.
  void make(OdDbAssocArrayParameters* parameters, const OdGePoint3d& source = {1, 2, 0}) {
    const OdDbObjectIdArray sources{add(std::make_unique<OdDbPoint>(source))};
    ASSERT_EQ(
        Body::createInstance(sources, nullptr, std::unique_ptr<OdDbAssocArrayParameters>(parameters), array, body),
        eOk);
  }
  void set(OdDbObjectId id, const wchar_t* name, double value) {
    auto opened = open<Body>(id, OdDb::kForWrite);
    opened->changeParameters().setValueParam(name, value);
    // The body holds the parameters, but it is its owner, the action, that has to be marked as
    // changed for the evaluation to take it up.
    open<OdDbAssocAction>(opened->ownerId(), OdDb::kForWrite)->setStatus(kChangedDirectlyAssocStatus);
    // Taking the database from the id lets this work for a second drawing read from a file, too.
    OdDbAssocManager::evaluateTopLevelNetwork(id.database());
  }
  void set(const wchar_t* name, double value) { set(body, name, value); }
  static OdDbObjectId bodyOf(OdDbObjectId id) { return Body::getControllingActionBody(open<OdDbEntity>(id).get()); }

  // What is seen: the entities of the items in the world, a circle as the "o" it is.
  static std::string seen(OdDbObjectId id) {
    auto reference = open<OdDbBlockReference>(id);
    OdDbEntityArray items, parts;
    // Two explosions are needed: the first gives one entity per item, the second the parts inside
    // it, whose first grip point stands for their position.
    reference->explode(items);
    std::string text;
    for (const auto& item : items) {
      if (item->visibility() == OdDb::kInvisible) continue;
      parts.clear();
      item->explode(parts);
      for (const auto& part : parts) {
        OdGePoint3dArray grips;
        part->getGripPoints(grips);
        text += (text.empty() ? "" : " ") + std::string(OdDbCircle::cast(part.get()) ? "o" : "") + sketch(grips[0]);
      }
    }
    return text;
  }
};

TEST_F(AssociativeArrays, RowsColumnsAndLevelsStandWhereTheParametersSay) {
  make(new OdDbAssocArrayRectangularParameters(10, 5, 7, 2, 2, 2, 1));
  // The last item is one column, row and level on: x is 1 + 10, y is 2 + 5, and z is 7 for the
  // level plus 1 by which the second row rises.
  EXPECT_EQ(seen(array), "1,2 11,2 1,7,1 11,7,1 1,2,7 11,2,7 1,7,8 11,7,8");
}

TEST_F(AssociativeArrays, ItemsGoAroundTheCenterOutwardRowByRow) {
  auto* polar = new OdDbAssocArrayPolarParameters(90, 10, 1, 3, 2);
  polar->setGeomParam(L"Origin", {0, 0, 0});
  make(polar, {5, 0, 0});
  // Items at 0, 90 and 180 degrees have radius 5 in the first row and 5 + 10 = 15 in the second.
  EXPECT_EQ(seen(array), "5,0 0,5 -5,0 15,0 0,15 -15,0");
  set(L"Direction", OdDbAssocArrayPolarParameters::kClockwise);
  EXPECT_EQ(seen(array), "5,0 0,-5 -5,0 15,0 0,-15 -15,0");
}

TEST_F(AssociativeArrays, ReplacedItemsKeepTheirPlaceInTheirRow) {
  make(new OdDbAssocArrayRectangularParameters(10, 5, 1, 2, 2));
  const OdDbObjectId other = addBlock(L"Other");
  add(std::make_unique<OdDbCircle>(OdGePoint3d(), OdGeVector3d::kZAxis, 1), other);
  const OdDbObjectId block = open<OdDbBlockReference>(array)->blockTableRecord();
  OdDbObjectIdArray items;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(block)->newIterator()) items.append(id);
  open<OdDbBlockReference>(items[2], OdDb::kForWrite)->setBlockTableRecord(other);
  EXPECT_EQ(seen(array), "1,2 11,2 o1,7 11,7");
  // A third column moves the replaced item from index 2 to 3, so it has to be kept by row and
  // column, not by index.
  step([&] { set(L"ColumnCount", 3); });
  EXPECT_EQ(seen(array), "1,2 11,2 21,2 o1,7 11,7 21,7");
  EXPECT_EQ(drawing.undoSteps(1), 1);
  EXPECT_EQ(seen(array), "1,2 11,2 o1,7 11,7");
}

// A file may call the user's plan an array along its line.
TEST_F(AssociativeArrays, InsertionsOfOtherBlocksAreNone) {
  make(new OdDbAssocArrayRectangularParameters(10, 5, 1, 2, 2));
  drawing.addMissingContents();
  EXPECT_TRUE(Body::isAssociativeArray(open<OdDbEntity>(array).get()));
  open<OdDbBlockReference>(array, OdDb::kForWrite)->setBlockTableRecord(addBlock(L"Plan"));
  // The reference now shows a block that the array did not make, so this call ends its standing as
  // an array.
  drawing.addMissingContents();
  EXPECT_FALSE(Body::isAssociativeArray(open<OdDbEntity>(array).get()));
}

TEST_F(AssociativeArrays, CopiesAreArraysOfTheirOwn) {
  make(new OdDbAssocArrayRectangularParameters(10, 5, 1, 2, 1));
  OdDbIdMapping mapping;
  ASSERT_EQ(drawing.deepCloneObjects({array}, drawing.getModelSpaceId(), mapping), eOk);
  const OdDbObjectId copy = mapping.find(array);
  open<OdDbEntity>(copy, OdDb::kForWrite)->transformBy(OdGeMatrix3d::translation({0, 100, 0}));
  // A shared body would let the change below reach the original, so the test stops here if the
  // copy has none of its own.
  ASSERT_NE(bodyOf(copy), body);
  set(bodyOf(copy), L"ColumnCount", 3);
  EXPECT_EQ(seen(copy), "1,102 11,102 21,102");
  EXPECT_EQ(seen(array), "1,2 11,2");

  // … and with other sources, too.
  const OdDbObjectId circle = add(std::make_unique<OdDbCircle>(OdGePoint3d(50, 50, 0), OdGeVector3d::kZAxis, 1));
  {
    auto opened = open<Body>(bodyOf(copy), OdDb::kForWrite);
    for (OdDbObjectId id : opened->getSourceEntities()) EXPECT_EQ(opened->removeSourceEntity(id), eOk);
    // The base point 50,50 of the new source lands where that of the old one did, hence a circle
    // at 1,102, and no evaluation has to be asked for.
    EXPECT_EQ(opened->addSourceEntity(circle, {50, 50, 0}), eOk);
  }
  EXPECT_EQ(seen(copy), "o1,102 o11,102 o21,102");
  EXPECT_EQ(seen(array), "1,2 11,2");
}

TEST_F(AssociativeArrays, ThoseThatAskForMoreThanAnybodyMayMakeStayAsTheyAre) {
  make(new OdDbAssocArrayRectangularParameters(10, 5, 1, 2, 1));
  set(L"ColumnCount", 9e6);
  // Nine million columns are too many to make, and while that count is set, moving the base point
  // is refused as well.
  EXPECT_EQ(open<Body>(body, OdDb::kForWrite)->setSourceBasePoint({50, 50, 0}), eOutOfRange);
  EXPECT_EQ(seen(array), "1,2 11,2");
  OdDbIdMapping mapping;
  ASSERT_EQ(drawing.deepCloneObjects({array}, drawing.getModelSpaceId(), mapping), eOk);
  const OdDbObjectId copy = mapping.find(array);
  EXPECT_EQ(open<Body>(bodyOf(copy), OdDb::kForWrite)->ownItems(), eOk);
  EXPECT_EQ(seen(copy), "1,2 11,2");
  set(L"ColumnCount", 3);
  EXPECT_EQ(seen(array), "1,2 11,2 21,2");
}

struct ArraysAlongPaths : AssociativeArrays {
  OdDbObjectId path;

  void makeAlongLine() {
    path = add(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(30, 0, 0)));
    // Four items 10 apart fill the line of length 30 exactly: 0, 10, 20 and 30.
    auto* parameters = new OdDbAssocArrayPathParameters(10, 1, 1, 4);
    parameters->setPath(path, *open<OdDbLine>(path)->getGeCurve());
    make(parameters, {0, 1, 0});
  }
  void turn(OdDbObjectId id) {
    open<OdDbEntity>(id, OdDb::kForWrite)->transformBy(OdGeMatrix3d::rotation(OdaPI2, OdGeVector3d::kZAxis));
  }
  void evaluate() { OdDbAssocManager::evaluateTopLevelNetwork(&drawing); }
};

TEST_F(ArraysAlongPaths, ItemsFollowTheirPath) {
  makeAlongLine();
  EXPECT_EQ(seen(array), "0,1 10,1 20,1 30,1");
  // The line is now 60 long, and the four items spread over it, 60 / 3 = 20 apart.
  open<OdDbLine>(path, OdDb::kForWrite)->setEndPoint({0, 60, 0});
  evaluate();
  EXPECT_EQ(seen(array), "0,1 0,21 0,41 0,61");  // the first one keeps its direction
  turn(path);
  turn(array);  // in one command
  evaluate();
  EXPECT_EQ(seen(array), "-1,0 -21,0 -41,0 -61,0");
}

TEST_F(ArraysAlongPaths, AnArrayMovedAwayFromItsPathGoesOnAlone) {
  makeAlongLine();
  turn(array);
  evaluate();
  // The evaluation above has cut the tie, so this longer path must have no effect: the two items
  // left are still 10 apart.
  open<OdDbLine>(path, OdDb::kForWrite)->setEndPoint({300, 0, 0});
  evaluate();
  set(L"ItemCount", 2);
  EXPECT_EQ(seen(array), "-1,0 -1,10");
}

TEST_F(ArraysAlongPaths, ItemsRiseWithAPathInSpaceUnlessTheyStayLevel) {
  path = add(std::make_unique<OdDb3dPolyline>(OdDb::k3dSimplePoly,
                                              OdGePoint3dArray{{0, 0, 0}, {0, 10, 0}, {0, 10, 10}, {10, 10, 10}}));
  auto* parameters = new OdDbAssocArrayPathParameters(10, 1, 1, 4);
  parameters->setPath(path, *open<OdDbCurve>(path)->getGeCurve());
  make(parameters, {1, 2, 0});  // 2 ahead, 1 to the right
  // The corners lie 10 apart, so each item stands on one. The second stands where the path climbs
  // and keeps its level direction along y; the third heads along x, so 2 ahead and 1 to the right
  // gives 2,9.
  EXPECT_EQ(seen(array), "1,2 1,12 2,9,10 12,9,10");
  set(L"MaintainZ", 0);
  // Now the second item turns upward with the path, and 2 ahead becomes a height of 2.
  EXPECT_EQ(seen(array), "1,2 1,10,2 2,9,10 12,9,10");
}

TEST_F(AssociativeArrays, ExplodingGivesPlainCopiesItemByItem) {
  const OdDbObjectIdArray sources{add(std::make_unique<OdDbPoint>(OdGePoint3d(1, 1, 0))),
                                  add(std::make_unique<OdDbCircle>(OdGePoint3d(2, 2, 0), OdGeVector3d::kZAxis, 1))};
  ASSERT_EQ(Body::createInstance(sources, nullptr,
                                 std::make_unique<OdDbAssocArrayRectangularParameters>(10, 5, 1, 2, 1), array, body),
            eOk);
  OdDbObjectIdArray copies, inPlace;
  ASSERT_EQ(Body::explode(open<OdDbEntity>(array, OdDb::kForWrite).get(), copies, inPlace), eOk);
  ASSERT_EQ(inPlace.length(), 2);
  ASSERT_EQ(copies.length(), 2);
  // The first item is in inPlace and the second, 10 further, in copies; within an item the sources
  // keep their order.
  EXPECT_EQ(show(inPlace[0]) + show(copies[1]), "point 1,1circle 12,2 r1");
  EXPECT_TRUE(array.isErased());
}

TEST_F(ArraysAlongPaths, StayAssociativeInFiles) {
  makeAlongLine();
  const std::string file = testing::TempDir() + "/associative_array.dxf";
  ASSERT_EQ(drawing.dxfOut(fromUtf8(file), 16, OdDb::k2018), eOk);
  OdDbDatabase again(false, true);
  OdString problem;
  ASSERT_EQ(again.dxfIn(fromUtf8(file), &problem), eOk) << utf8(problem);
  std::filesystem::remove(file);
  const OdDbObjectId stored = again.getOdDbObjectId(array.handle());
  // Ids belong to one database, but handles are kept in the file, so they tell which objects
  // correspond.
  ASSERT_EQ(bodyOf(stored).handle(), body.handle());
  open<OdDbLine>(again.getOdDbObjectId(path.handle()), OdDb::kForWrite)->setEndPoint({60, 0, 0});
  OdDbAssocManager::evaluateTopLevelNetwork(&again);
  EXPECT_EQ(seen(stored), "0,1 20,1 40,1 60,1");
  set(bodyOf(stored), L"RowCount", 2);
  EXPECT_EQ(seen(stored), "0,1 20,1 40,1 60,1 0,2 20,2 40,2 60,2");
}

}  // namespace
