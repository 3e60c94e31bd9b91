/*
 * Checks the blocks for arrowheads, callouts and tags that are made on demand in the current
 * drawing, their contents, and the names shown for them. A block that exists under the wanted name
 * is taken as it is, so a second call gives the same id and a user's block is kept. The tests read
 * the contents back with part, which relies on the order of the entities in the block.
 */
#include "block/standard_blocks.h"

#include "../editor/command_line.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "entities/circle.h"
#include "entities/polyline.h"
#include "prompts/block_names.h"

using StandardBlocks = CommandLine;

template <class T>
static Opened<T> part(OdDbObjectId block, int index) {
  // The index counts from 0 and must lie within the block, because the loop does not look for the
  // end.
  auto at = open<OdDbBlockTableRecord>(block)->newIterator();
  while (index-- > 0) at.step();
  return open<T>(at.objectId());
}

TEST_F(StandardBlocks, AreMadeOnceAndNeverReplaced) {
  OdDbDatabase* drawing = document->database();
  EXPECT_TRUE(createStandardArrowBlock(0).isNull());
  EXPECT_TRUE(createStandardArrowBlock(20).isNull());
  EXPECT_TRUE(createPredefBlock(0).isNull());
  EXPECT_TRUE(createPredefBlock(7).isNull());
  EXPECT_FALSE(databaseHasBlock(L"_Dot", drawing));
  const OdDbObjectId dot = createStandardArrowBlock(3);
  EXPECT_TRUE(databaseHasBlock(L"_DOT", drawing));
  EXPECT_FALSE(databaseHasBlock(L"_Dot", nullptr));
  EXPECT_EQ(createStandardArrowBlock(3), dot);

  auto own = std::make_unique<OdDbBlockTableRecord>();
  // Written in lower case, this still counts as predefined block 2, which is then returned as it
  // is, without entities.
  own->setName(L"_tagbox");
  const OdDbObjectId box = drawing->getBlockTable(OdDb::kForWrite)->add(std::move(own))->objectId();
  EXPECT_EQ(createPredefBlock(2), box);
  EXPECT_EQ(open<OdDbBlockTableRecord>(box)->entityCount(), 0);
}

TEST_F(StandardBlocks, TagsHoldTheirNumbersInTheMiddle) {
  const OdDbObjectId hexagon = createPredefBlock(4);
  EXPECT_EQ(open<OdDbBlockTableRecord>(hexagon)->getName(), L"_TagHexagon");
  EXPECT_EQ(part<OdDbPolyline>(hexagon, 0)->numVerts(), 6);
  const auto number = part<OdDbAttributeDefinition>(hexagon, 1);
  EXPECT_EQ(number->tag(), L"TAGNUMBER");

  for (const wchar_t* text : {L"7", L"A-12"}) {
    OdDbAttribute value;
    value.setAttributeFromBlock(number.get(), {});
    value.setTextString(text);
    OdGeExtents3d extents;
    ASSERT_EQ(value.getGeomExtents(extents), eOk);
    // The extents are centered for one character as for four, so the text has to be aligned by its
    // middle, not by its start.
    EXPECT_NEAR(extents.center().x, 0, 0.02);
    EXPECT_NEAR(extents.center().y, 0, 0.01);
    EXPECT_NEAR(extents.maxPoint.y - extents.minPoint.y, 0.0938, 0.01);
  }

  const OdDbObjectId callout = createPredefBlock(1);
  EXPECT_EQ(part<OdDbCircle>(callout, 0)->radius(), 0.25);
  const auto above = part<OdDbAttributeDefinition>(callout, 2), below = part<OdDbAttributeDefinition>(callout, 3);
  EXPECT_EQ(above->tag(), below->tag());
  EXPECT_GT(above->alignmentPoint().y, 0);
  // The height is added because the whole lower text, not just its alignment point, has to stay
  // below the middle of the circle.
  EXPECT_LT(below->alignmentPoint().y + below->height(), 0);
}

TEST_F(StandardBlocks, NamesForUsers) {
  EXPECT_EQ(arrowDisplayName(L""), L"Closed filled");
  EXPECT_EQ(arrowDisplayName(L"_origin2"), L"Origin indicator 2");
  EXPECT_EQ(arrowDisplayName(L"Door"), L"Door");
  EXPECT_EQ(predefBlockDisplayName(L"_TagSlot"), L"Slot");
  EXPECT_FALSE(isNotReservedBlockName(L"_NONE"));
  EXPECT_FALSE(isNotReservedBlockName(L"_tagcircle"));
  EXPECT_TRUE(isNotReservedBlockName(L"Dot"));
}
