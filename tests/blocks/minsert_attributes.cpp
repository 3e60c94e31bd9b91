/*
 * Checks that the box of a multiple insert covers its attribute in each column, not just where it
 * is stored.
 */
#include <gtest/gtest.h>

#include "blocks/attribute.h"
#include "blocks/minsert_block.h"
#include "database/block_record.h"
#include "database/database.h"

TEST(MInsertAttributes, ShowInEveryPlace) {
  OdDbDatabase drawing;
  auto made = std::make_unique<OdDbBlockTableRecord>();
  made->setName(L"B");
  const OdDbObjectId block = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(made))->objectId();
  auto reference = std::make_unique<OdDbMInsertBlock>();
  reference->setBlockTableRecord(block);
  reference->setNumColumns(3);
  reference->setColumnSpacing(20);
  auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
  auto stored = space->appendOdDbEntity(std::move(reference));
  auto value = std::make_unique<OdDbAttribute>(OdGePoint3d(0, 0, 0), L"H", L"TAG");
  value->setHeight(1);
  stored->appendAttribute(std::move(value));
  OdGeExtents3d box;
  ASSERT_EQ(stored->getGeomExtents(box), eOk);
  // The block is empty, so the box comes from the attribute alone. The columns stand at 0, 20 and
  // 40, and an H of height 1 adds less than 2 to the last one.
  EXPECT_GT(box.maxPoint.x, 40);
  EXPECT_LT(box.maxPoint.x, 42);
}
