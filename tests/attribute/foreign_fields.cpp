#include <gtest/gtest.h>

#include "database/block_record.h"
#include "database/database.h"
#include "entities/text.h"
#include "tables/field_objects.h"
#include "tables/text_fields.h"

TEST(TextFields, OfOtherProgramsKeepWhatTheyShow) {
  OdDbDatabase drawing;
  const auto id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                      ->appendOdDbEntity(std::make_unique<OdDbText>())
                      ->objectId();
  if (const auto text = open<OdDbText>(id, OdDb::kForWrite)) {
    text->setTextString(L"Sheet 7");
    storeField(*text, L"TEXT", {{{}, L"Sheet "}, {L"%<\\AcSm.16.2 Sheet.Number>%", L"7"}}, {});
  }
  updateTextFields(drawing);
  const auto text = open<OdDbText>(id);
  EXPECT_EQ(text->textString(), L"Sheet 7");
  EXPECT_TRUE(text->hasFields());
}
