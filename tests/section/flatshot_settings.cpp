#include "section/flatshot_settings.h"

#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "tests/editor/command_line.h"

using FlatShot = CommandLine;

TEST_F(FlatShot, ReplacesOnlyWhatAnInsertionShows) {  // a file may name the model
  OdDbDatabase& drawing = *document->database();
  auto record = std::make_unique<OdDbBlockTableRecord>();
  record->setName(L"View");
  const OdDbObjectId view = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(record))->objectId();
  const auto rememberedAfter = [](OdDbObjectId block) {
    FlatShotSettings settings;
    settings.destination.kind = BlockDestination::kReplaceBlock, settings.destination.block = block;
    settings.save();
    return FlatShotSettings().destination.block;
  };
  EXPECT_FALSE(rememberedAfter(drawing.getModelSpaceId()));
  EXPECT_FALSE(rememberedAfter(view));
  open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
      ->appendOdDbEntity(std::make_unique<OdDbBlockReference>(OdGePoint3d(), view));
  EXPECT_EQ(rememberedAfter(view), view);
}
