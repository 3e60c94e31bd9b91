/*
 * Checks what references to blocks show, cover and become when exploded, from plain insertions to
 * rows, columns and nested blocks. The fixture makes a block of a line and a circle whose origin
 * is the circle's center, so a reference at 0,0 shows a line from 0,0 to 2,0 and a circle of
 * radius 1; many expected values start from that. Several tests nest blocks so deeply that
 * visiting the parts one by one would not end, so the answer has to come without that, or the call
 * has to give up.
 */
#include "blocks/attribute.h"
#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "blocks/minsert_block.h"
#include "blocks/spatial_filter.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/reactors.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/hit.h"
#include "entities/line.h"
#include "geometry/plane.h"
#include "graphics/drawn_extents.h"
#include "tests/entities/drawing_test.h"

namespace {
struct BlockReferences : DrawingTest {
  OdDbObjectId block;

  void SetUp() override {
    block = addBlock(L"Door");
    add(std::make_unique<OdDbLine>(OdGePoint3d(1, 0, 0), OdGePoint3d(3, 0, 0)), block);
    add(std::make_unique<OdDbCircle>(OdGePoint3d(1, 0, 0), OdGeVector3d::kZAxis, 1), block);
    open<OdDbBlockTableRecord>(block, OdDb::kForWrite)->setOrigin({1, 0, 0});
  }
  std::string exploded(const OdDbEntity& reference) {
    OdDbEntityArray pieces;
    reference.explode(pieces);
    return sketch(pieces);
  }
};
}  // namespace

TEST_F(BlockReferences, Transforms) {
  OdDbBlockReference reference({10, 0, 0}, block);
  EXPECT_EQ(exploded(reference), "line 10,0 12,0 | circle 10,0 r1");
  reference.setRotation(OdaPI2);
  reference.setScaleFactors({2, 1, 1});
  // The scale acts before the rotation: the line of length 2 becomes 4 along x and then turns to
  // y, and the circle becomes an ellipse with its long axis on y.
  EXPECT_EQ(exploded(reference), "line 10,0 10,4 | ellipse 10,0 0,2 0.5 0..360");

  // Whatever moves a reference moves what it shows, and what can't be shown is refused.
  const OdGeMatrix3d cases[] = {
      OdGeMatrix3d::translation({1, 2, 3}),
      OdGeMatrix3d::rotation(1, {1, 2, 3}, {4, 5, 6}),
      OdGeMatrix3d::mirroring(OdGePlane({}, OdGeVector3d::kXAxis)),
      OdGeMatrix3d::mirroring(OdGePlane({}, {1, 1, 0})),
      OdGeMatrix3d::mirroring(OdGePlane::kXYPlane),
      OdGeMatrix3d::scaling({3, 1, 2}),
  };
  for (const OdGeMatrix3d& matrix : cases) {
    OdDbBlockReference moved(reference);
    ASSERT_EQ(moved.transformBy(matrix), eOk);
    EXPECT_TRUE(moved.blockTransform().isEqualTo(matrix * reference.blockTransform(), OdGeTol(1e-9)));
  }
  const std::string before = exploded(reference);
  // Stretching along x after a turn by 1 radian leaves the axes of the block no longer at right
  // angles, which a rotation and scale factors can't express. The uneven scaling among the cases
  // above works because a quarter turn keeps the axes on those of the world.
  EXPECT_NE(reference.transformBy(OdGeMatrix3d::scaling({3, 1, 1}) * OdGeMatrix3d::rotation(1, OdGeVector3d::kZAxis)),
            eOk);
  EXPECT_EQ(exploded(reference), before);
}

TEST_F(BlockReferences, ExtentsFollowTheContents) {
  OdDbBlockReference reference({0, 0, 0}, block);
  reference.setRotation(OdaPI / 4);
  OdGeExtents3d box;
  ASSERT_EQ(reference.getGeomExtents(box), eOk);
  EXPECT_EQ(sketch(box.minPoint), "-1,-1");
  EXPECT_EQ(sketch(box.maxPoint), "1.4142,1.4142");  // tight, though the reference is turned
  EXPECT_NE(OdDbBlockReference({}, addBlock(L"Empty")).getGeomExtents(box), eOk);
}

// A turned reference in an unevenly stretched one: no reference can show the same.
TEST_F(BlockReferences, TurnedWithinAStretchedOne) {
  auto turned = std::make_unique<OdDbBlockReference>(OdGePoint3d(), block);
  turned->setRotation(OdaPI / 4);
  const OdDbObjectId outer = addBlock(L"Outer");
  add(std::move(turned), outer);
  OdDbBlockReference reference({0, 0, 0}, outer);
  reference.setScaleFactors({2, 1, 1});
  OdGeExtents3d box;
  ASSERT_EQ(reference.getGeomExtents(box), eOk);
  // The line's end at 1.4142,1.4142 and the circle's left edge at -1 are doubled in x alone.
  EXPECT_EQ(sketch(box.minPoint) + " " + sketch(box.maxPoint), "-2,-1 2.8284,1.4142");
  EXPECT_EQ(exploded(reference).substr(0, 30), "line 0,0 2.8284,1.4142 | ellip");
}

TEST_F(BlockReferences, BlocksThatMultiply) {
  OdDbObjectId inner = block;
  for (int level = 0; level < 60; ++level) {
    const OdDbObjectId outer = addBlock(formatText(L"Level %d", level).c_str());
    // Two references per block make 2^60 doors in the outermost one, so the extents can't come
    // from visiting them one by one. A level adds 1 to the largest x: 2 + 60 = 62.
    for (int i = 0; i < 2; ++i) add(std::make_unique<OdDbBlockReference>(OdGePoint3d(i, 0, 0), inner), outer);
    inner = outer;
  }
  OdGeExtents3d box;
  ASSERT_EQ(OdDbBlockReference({0, 0, 0}, inner).getGeomExtents(box), eOk);
  EXPECT_EQ(sketch(box.minPoint) + " " + sketch(box.maxPoint), "-1,-1 62,1");
}

// Ten references in each of 31 levels: nobody could wait until all parts were visited.
TEST_F(BlockReferences, NestedWalksEnd) {
  OdDbObjectId inner = block;
  for (int level = 0; level < 31; ++level) {
    const OdDbObjectId outer = addBlock(formatText(L"Level %d", level).c_str());
    for (int i = 0; i < 10; ++i) add(std::make_unique<OdDbBlockReference>(OdGePoint3d(i, 0, 0), inner), outer);
    inner = outer;
  }
  const std::function<void(OdDbObjectId)> visit = [&](OdDbObjectId id) {
    const NestedWalk walk;
    forEachInBlock(id, [&](const OdDbEntity& part) {
      const auto* reference = castTo<OdDbBlockReference>(&part);
      // Asking before going down is what ends the recursion; without it, 10^31 paths would be
      // followed.
      if (NestedWalk::goesOn() && reference) visit(reference->blockTableRecord());
    });
  };
  {
    const NestedWalk outermost;
    // The outermost walk has to be alive until the result is read, as it still reports the excess
    // after the walks within it have ended.
    visit(inner);
    EXPECT_TRUE(NestedWalk::isTooLong());
  }
  EXPECT_FALSE(NestedWalk::isTooLong());  // the next one begins anew
}

// Stretched unevenly, a turned reference comes as its contents, and so do those within it.
TEST_F(BlockReferences, WhatHoldsTooManyPartsIsNotExploded) {
  OdDbObjectId inner = block;
  for (int level = 0; level < 31; ++level) {
    const OdDbObjectId outer = addBlock(formatText(L"Level %d", level).c_str());
    for (int i = 0; i < 10; ++i) {
      auto turned = std::make_unique<OdDbBlockReference>(OdGePoint3d(i, 0, 0), inner);
      turned->setRotation(0.5);
      // A turn and an uneven scale at each level rule out a reference as the result, so the
      // explosion would have to go down to 10^31 innermost blocks.
      turned->setScaleFactors({1, 1.5, 1});
      add(std::move(turned), outer);
    }
    inner = outer;
  }
  OdDbBlockReference reference({0, 0, 0}, inner);
  reference.setScaleFactors({1, 2, 1});
  OdDbEntityArray pieces;
  EXPECT_EQ(reference.explode(pieces), eOutOfMemory);
  // A failure must not leave some of the parts behind.
  EXPECT_TRUE(pieces.isEmpty());
}

TEST_F(BlockReferences, ConstantAttributesShowTheirValue) {
  const OdDbObjectId sign = addBlock(L"Sign");
  auto made = std::make_unique<OdDbAttributeDefinition>(OdGePoint3d(), L"a long value", L"T", L"");
  made->setHeight(1);
  made->setConstant(true);
  const OdDbObjectId definition = add(std::move(made), sign);
  const OdDbBlockReference reference({0, 0, 0}, sign);
  // A plain text of the same content and height gives the expected box, which shows that the value
  // is measured and not the shorter tag.
  OdDbText text(OdGePoint3d(), L"a long value");
  text.setHeight(1);
  OdGeExtents3d box, expected;
  ASSERT_EQ(reference.getGeomExtents(box), eOk);
  ASSERT_EQ(text.getGeomExtents(expected), eOk);
  EXPECT_EQ(sketch(box.maxPoint), sketch(expected.maxPoint));
  open<OdDbAttributeDefinition>(definition, OdDb::kForWrite)->setInvisible(true);
  // The definition is the sole content of the block, so hiding it leaves no extents, and the
  // change must also reach a reference that was measured before.
  EXPECT_NE(reference.getGeomExtents(box), eOk);
}

TEST_F(BlockReferences, MoreThanMemoryHolds) {
  OdDbMInsertBlock rows;
  rows.setBlockTableRecord(block);
  rows.setNumColumns(32767);
  rows.setColumnSpacing(10);
  rows.setNumRows(32767);
  rows.setRowSpacing(5);
  OdGeExtents3d box;
  ASSERT_EQ(rows.getGeomExtents(box), eOk);
  // The last column stands at 32766 * 10 and the line reaches 2 further: 327662. The last row
  // gives 32766 * 5 + 1 = 163831.
  EXPECT_EQ(sketch(box.maxPoint), "327662,163831");
  OdDbEntityArray pieces;
  // More than a billion copies of two entities would be needed.
  EXPECT_EQ(rows.explode(pieces), eOutOfMemory);
}

// There are more lines under the cursor than anybody can count.
TEST_F(BlockReferences, RowsWithinRowsArePickedAtOnce) {
  OdDbObjectId inner = block;
  for (int level = 0; level < 11; ++level) {
    const OdDbObjectId outer = addBlock(formatText(L"Level %d", level).c_str());
    auto rows = std::make_unique<OdDbMInsertBlock>();
    rows->setBlockTableRecord(inner);
    rows->setNumColumns(32767);
    rows->setColumnSpacing(1);
    rows->setNumRows(32767);
    rows->setRowSpacing(1);
    add(std::move(rows), outer);
    inner = outer;
  }
  const auto all = open<OdDbEntity>(add(std::make_unique<OdDbBlockReference>(OdGePoint3d(), inner)));
  const OdGePoint3d cursor(5000, 5000, 0);
  OdGsView view;
  view.setSize(1000, 1000);
  view.zoomExtents(cursor - OdGeVector3d(10, 10, 0), cursor + OdGeVector3d(10, 10, 0));
  const ViewPrism box = ViewPrism::aperture(view, cursor, 10);
  const auto start = std::clock();
  Hit at;
  EXPECT_TRUE(hit(all.get(), view, box, true, at));
  EXPECT_TRUE(hit(all.get(), view, ViewPrism::all(view), true, at));
  // Has to outlive the loop below, because it limits what getOsnapPoints takes from the blocks to
  // the contents near the cursor.
  const OnlyContentsIn nearTheCursor(&box);
  for (const OdDb::OsnapMode mode : {OdDb::kSnapEnd, OdDb::kSnapMiddle}) {
    OdGePoint3dArray points;
    all->getOsnapPoints(mode, 0, cursor, cursor, {}, points);
    EXPECT_FALSE(points.isEmpty());
  }
  // The 11 levels add 32766 each, 360426 together, plus 2 for the end of the line in x and 1 for
  // the top of the circle in y.
  EXPECT_EQ(sketch(drawnExtents(*all).maxPoint), "360428,360427");
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

TEST_F(BlockReferences, RowsAndColumns) {
  OdDbMInsertBlock rows;
  rows.setBlockTableRecord(block);
  rows.setNumColumns(2);
  rows.setColumnSpacing(10);
  rows.setNumRows(2);
  rows.setRowSpacing(5);
  OdDbEntityArray one;
  // The qualified call skips the override for rows and columns, so the single copy at the
  // insertion point comes out.
  ASSERT_EQ(rows.OdDbBlockReference::subExplode(one), eOk);
  EXPECT_EQ(sketch(one), "line 0,0 2,0 | circle 0,0 r1");
  EXPECT_EQ(exploded(rows),
            "line 0,0 2,0 | circle 0,0 r1 | line 10,0 12,0 | circle 10,0 r1 | "
            "line 0,5 2,5 | circle 0,5 r1 | line 10,5 12,5 | circle 10,5 r1");
  rows.transformBy(OdGeMatrix3d::mirroring(OdGePlane({}, OdGeVector3d::kXAxis)));
  OdGeExtents3d box;
  rows.getGeomExtents(box);
  // Mirrored at x = 0, the columns run to the left: -1..12 in x becomes -12..1, and y stays as it
  // was.
  EXPECT_EQ(sketch(box.minPoint) + " " + sketch(box.maxPoint), "-12,-1 1,6");
  rows.setNumRows(1);
  rows.setNumColumns(1);
  OdDbBlockReference plain;
  EXPECT_EQ(plain.copyFrom(&rows), eOk);
  EXPECT_EQ(exploded(plain), exploded(rows));
}

// Whoever shows a reference hears of each change of its attributes.
TEST_F(BlockReferences, AttributesAreSeenThroughTheirOwner) {
  struct Listener : OdDbDatabaseReactor {
    OdDbObjectIdArray modified;
    void objectModified(const OdDbDatabase*, const OdDbObject* object) override { modified.append(object->objectId()); }
  } listener;
  auto reference = std::make_unique<OdDbBlockReference>(OdGePoint3d(), block);
  reference->appendAttribute(std::make_unique<OdDbAttribute>(OdGePoint3d(), L"old", L"TAG"));
  const OdDbObjectId id = add(std::move(reference));
  const OdDbObjectId attribute = open<OdDbBlockReference>(id)->attributes()[0]->objectId();
  // Joins after the reference was added, so its id can get into the list through the change of the
  // attribute alone.
  drawing.addReactor(&listener);
  step([&] { open<OdDbAttribute>(attribute, OdDb::kForWrite)->setTextString(L"new"); });
  EXPECT_TRUE(listener.modified.contains(id));
  // The listener lives on the stack of this test, so the drawing must let go of it before the end.
  drawing.removeReactor(&listener);
  drawing.undoSteps(1);
  EXPECT_EQ(open<OdDbBlockReference>(id)->attributes()[0]->textString(), L"old");
}

// A damaged or careless drawing may hold one: nothing may hang or overflow.
TEST_F(BlockReferences, BlockWithinItself) {
  add(std::make_unique<OdDbBlockReference>(OdGePoint3d(5, 0, 0), block), block);
  OdGeExtents3d box;
  const OdDbBlockReference reference({0, 0, 0}, block);
  EXPECT_EQ(reference.getGeomExtents(box), eOk);
  OdGePoint3dArray points;
  EXPECT_EQ(OdDbLine({0, -5, 0}, {0, 5, 0}).intersectWith(&reference, OdDb::kOnBothOperands, points), eOk);
}

TEST_F(BlockReferences, LayersInBlocksStay) {
  OdDbObjectIdArray ids;
  // Starts at -1 so that the 0 below proves that the call has set it.
  int skipped = -1;
  const OdDbObjectId id = add(std::make_unique<OdDbBlockReference>(OdGePoint3d(), block));
  open<OdDbBlockReference>(id, OdDb::kForWrite)->setColorIndex(1);
  ASSERT_EQ(oddbExplodeToBlock(*open<OdDbBlockReference>(id), drawing.getModelSpaceId(), &ids, &skipped), eOk);
  EXPECT_EQ(ids.size(), 2u);
  EXPECT_EQ(skipped, 0);
  // 256 is ByLayer, which the line keeps; a part colored ByBlock would be the one to take color 1
  // from the reference.
  EXPECT_EQ(open<OdDbEntity>(ids[0])->colorIndex(), 256);
}

// An array that came in a file may consist of them.
TEST_F(BlockReferences, BlocksOfReferencesAreNotExploded) {
  auto house = std::make_unique<OdDbBlockTableRecord>();
  house->setName(L"house");
  house->setReference(true, false);
  ASSERT_TRUE(drawing.getBlockTable(OdDb::kForWrite)->add(std::move(house)));
  // The name before the bar is that of the external reference added above, which makes this one of
  // its blocks.
  ASSERT_EQ(open<OdDbBlockTableRecord>(block, OdDb::kForWrite)->setName(L"house|door"), eOk);
  EXPECT_EQ(oddbExplodeToBlock({{0, 0, 0}, block}, drawing.getModelSpaceId()), eNotApplicable);
}

// Other programs name entities in the data that they attach.
TEST_F(BlockReferences, ExplodedEntitiesNameOneAnother) {
  OdDbObjectIdArray parts;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(block)->newIterator()) parts.append(id);
  // Extended data has to name a registered application.
  registerApplication(&drawing, L"OTHER");
  // The line names the circle twice: by handle in its extended data, and by id in a record of its
  // extension dictionary.
  open<OdDbEntity>(parts[0], OdDb::kForWrite)->setXData({{1001, L"OTHER"}, {1005, parts[1].handle().ascii()}});
  auto record = std::make_unique<OdDbXrecord>();
  record->setFromRbChain({idGroup(330, parts[1]), idGroup(330, block)});
  open<OdDbEntity>(parts[0], OdDb::kForWrite)->createExtensionDictionary();
  open<OdDbDictionary>(open<OdDbEntity>(parts[0])->extensionDictionary(), OdDb::kForWrite)
      ->setAt(L"OTHER", std::move(record));
  const OdDbObjectId id = add(std::make_unique<OdDbBlockReference>(OdGePoint3d(5, 5, 0), block));
  OdDbObjectIdArray ids;
  ASSERT_EQ(oddbExplodeToBlock(*open<OdDbBlockReference>(id), drawing.getModelSpaceId(), &ids), eOk);
  ASSERT_EQ(ids.size(), 2);
  const auto line = open<OdDbEntity>(ids[0]);
  EXPECT_EQ(line->xData()[1].text(), ids[1].handle().ascii());
  const auto copy = open<OdDbDictionary>(line->extensionDictionary())->getAt<OdDbXrecord>(L"OTHER", OdDb::kForRead);
  // What pointed to an exploded part now points to its copy; the block itself was not copied, so
  // its id stays.
  EXPECT_EQ(copy->rbChain(), (OdResBufList{idGroup(330, ids[1]), idGroup(330, block)}));
}
