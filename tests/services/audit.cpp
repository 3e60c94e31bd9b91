#include "services/audit.h"

#include <gtest/gtest.h>

#include <cmath>

#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/files/foreign_groups.h"
#include "database/object_access.h"
#include "database/styles/dimension_style.h"
#include "database/styles/layer_record.h"
#include "entities/line.h"
#include "entities/text.h"

namespace {

template <class T>
OdDbObjectId add(OdDbDatabase& drawing, std::unique_ptr<T> entity) {
  return open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
      ->appendOdDbEntity(std::move(entity))
      ->objectId();
}
template <class T>
OdDbObjectId addRecord(OdDbDatabase& drawing, OdDbObjectId table, const wchar_t* name) {
  auto record = std::make_unique<T>();
  record->setName(name);
  return drawing.getSymbolTable(table, OdDb::kForWrite)->add(std::move(record))->objectId();
}

}  // namespace

TEST(Audit, MendsWhatRefersToErasedThings) {
  OdDbDatabase drawing;
  const OdDbObjectId layer = addRecord<OdDbLayerTableRecord>(drawing, drawing.getLayerTableId(), L"Gone");
  const OdDbObjectId block = addRecord<OdDbBlockTableRecord>(drawing, drawing.getBlockTableId(), L"GONE");
  const OdDbObjectId line = add(drawing, std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 0, 0)));
  const OdDbObjectId endless = add(drawing, std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(NAN, 0, 0)));
  const OdDbObjectId reference = add(drawing, std::make_unique<OdDbBlockReference>(OdGePoint3d(), block));
  open<OdDbLine>(line, OdDb::kForWrite)->setLayer(layer);
  drawing.setClayer(layer);
  for (OdDbObjectId id : {layer, block}) open<OdDbObject>(id, OdDb::kForWrite)->erase();

  const auto ignore = [](const OdString&) {};
  EXPECT_EQ(audit(drawing, false, ignore).errors, 4);
  EXPECT_EQ(audit(drawing, true, ignore).fixed, 4);
  EXPECT_EQ(audit(drawing, true, ignore).errors, 0);
  EXPECT_EQ(open<OdDbLine>(line)->layer(), L"0");
  EXPECT_EQ(drawing.clayer(), drawing.getLayerZeroId());
  EXPECT_TRUE(endless.isErased() && reference.isErased());
}

TEST(Audit, RemovesNothingButTheReference) {
  OdDbDatabase drawing;
  const OdDbObjectId block = addRecord<OdDbBlockTableRecord>(drawing, drawing.getBlockTableId(), L"STAMP");
  const OdDbObjectId material = addRecord<OdDbLayerTableRecord>(drawing, drawing.getLayerTableId(), L"Gone");
  const OdDbObjectId stamp = add(drawing, std::make_unique<OdDbBlockReference>(OdGePoint3d(), block));
  {
    const auto reference = open<OdDbBlockReference>(stamp, OdDb::kForWrite);
    auto price = std::make_unique<OdDbAttribute>();
    price->setTag(L"PRICE");
    price->setTextString(L"4711");
    price->setHeight(1);
    reference->appendAttribute(std::move(price));
    reference->setMaterial(material, false);
    ObjectAccess::extras(*reference.get()).foreign = std::make_shared<ForeignGroups>();
  }
  open<OdDbObject>(material, OdDb::kForWrite)->erase();
  EXPECT_EQ(audit(drawing, true, [](const OdString&) {}).fixed, 1);
  const auto reference = open<OdDbBlockReference>(stamp);
  EXPECT_FALSE(reference->materialId());
  EXPECT_TRUE(ObjectAccess::extrasIfAny(*reference.get())->foreign) << "what other programs keep with it";
  ASSERT_EQ(reference->attributes().size(), 1u);
  EXPECT_EQ(reference->attributes()[0]->textString(), L"4711");
}

// Children of dimension styles are told by their names, and a layer by its own that it doesn't plot.
TEST(Audit, GivesNoNameThatMeansSomething) {
  OdDbDatabase drawing;
  const auto layer = [&](const wchar_t* name) {
    return addRecord<OdDbLayerTableRecord>(drawing, drawing.getLayerTableId(), name);
  };
  const OdDbObjectId wall = layer(L"A-WALL "), points = layer(L"Defpoints ");
  const OdDbObjectId style = addRecord<OdDbDimStyleTableRecord>(drawing, drawing.getDimStyleTableId(), L"Standard$0 ");
  audit(drawing, true, [](const OdString&) {});
  EXPECT_EQ(open<OdDbLayerTableRecord>(wall)->getName(), L"A-WALL");
  EXPECT_EQ(open<OdDbLayerTableRecord>(points)->getName(), L"Defpoints_");
  EXPECT_EQ(open<OdDbDimStyleTableRecord>(style)->getName(), L"Standard$0 ");
}
