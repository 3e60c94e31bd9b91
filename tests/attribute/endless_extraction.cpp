/*
 * Starts an extraction far too large to finish while Esc counts as pressed, and checks that it
 * gives up and leaves no file. The block's price is a constant attribute, so one inserted grid of
 * blocks is enough to give each record its value.
 */
#include "attribute/extraction.h"
#include "blocks/attribute.h"
#include "blocks/minsert_block.h"
#include "core/path.h"
#include "core/scoped_value.h"
#include "core/user_break.h"
#include "database/block_record.h"
#include "editor/current_space.h"
#include "tests/editor/command_line.h"

// A thousand million records are never done.
TEST_F(CommandLine, EscEndsAnExtractionAndNothingIsWritten) {
  auto block = std::make_unique<OdDbBlockTableRecord>();
  block->setName(L"CHAIR");
  auto price = std::make_unique<OdDbAttributeDefinition>();
  price->setTag(L"PRICE");
  price->setConstant(true);
  price->setTextString(L"12");
  OdDbObjectId chair;
  {
    const auto added = open<OdDbBlockTable>(curDatabase()->getBlockTableId(), OdDb::kForWrite)->add(std::move(block));
    added->appendOdDbEntity(std::move(price));
    chair = added->objectId();
  }
  auto chairs = std::make_unique<OdDbMInsertBlock>();
  chairs->setBlockTableRecord(chair);
  // 32767 rows and columns make 1,073,676,289 records from a single object.
  chairs->setNumRows(32767);
  chairs->setNumColumns(32767);
  OdDbObjectIdArray references;
  references.append(lmutads::postToDb(std::move(chairs)));
  ExtractField field;
  field.name = L"PRICE";
  field.isValid = true;
  field.width = 9;

  // Replaces the question for Esc by one that says yes, until the end of the test.
  const ScopedValue pressed(
      escTypedInWindow, +[] { return true; });
  const OdString file = makeTemporaryFile(L"prices");
  // Makes sure that a file found afterwards can come just from the extraction.
  removeFile(file);
  EXPECT_FALSE(writeExtractRecords(references, {field}, true, ExtractedLayer::kOwn, file));
  // The break is a variable of the whole program and would stop later work if it stayed set.
  userBreak = 0;
  EXPECT_FALSE(fileExists(file));
}
