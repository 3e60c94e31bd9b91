#include "annotation/annotative.h"

#include <gtest/gtest.h>

#include "database/block_record.h"
#include "database/database.h"
#include "database/styles/text_style.h"
#include "entities/text.h"

namespace {
struct Annotative : testing::Test {
  OdDbDatabase drawing;
  OdDbText sample;
  OdDbAnnotativeObjectPE* sizes = query<OdDbAnnotativeObjectPE>(&sample);
  OdDbObjectContextInterface* contexts = query<OdDbObjectContextInterface>(&sample);

  void SetUp() override {
    auto* scales = drawing.objectContextManager()->contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION);
    for (int units : {10, 50, 100}) scales->addContext({formatText(L"1:%d", units), 1, double(units)});
    useScale(L"1:50");
  }
  void useScale(const wchar_t* name) {
    auto scale = getAnnotataiveScale(&drawing, name);
    ASSERT_TRUE(scale) << utf8(name);
    drawing.setCannoscale(scale.get());
    oddbUpdateModelSpaceEntAnnotative(&drawing);
  }
  OdDbObjectId addText() {
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    auto text = std::make_unique<OdDbText>(OdGePoint3d(7, 8, 0), L"x", drawing.textstyle(), 100);
    return space->appendOdDbEntity(std::move(text))->objectId();
  }
};
}  // namespace

TEST_F(Annotative, KeepsItsSizeOnPaper) {
  auto text = open<OdDbText>(addText(), OdDb::kForWrite);
  ASSERT_EQ(sizes->setAnnotative(text.get(), true), eOk);
  EXPECT_EQ(text->height(), 100);
  EXPECT_EQ(getObjectCurrentAnnotataiveScale(text.get())->getName(), L"1:50");
  contexts->addContext(text.get(), *getAnnotataiveScale(&drawing, L"1:100"));
  EXPECT_EQ(text->height(), 100);
  useScale(L"1:100");
  EXPECT_NEAR(text->height(), 200, 1e-9);
  EXPECT_TRUE(text->position() == OdGePoint3d(7, 8, 0));
  useScale(L"1:10");  // which it lacks: it stays as it is shown
  EXPECT_NEAR(text->height(), 200, 1e-9);
  contexts->removeContext(text.get(), *getAnnotataiveScale(&drawing, L"1:100"));
  EXPECT_NEAR(text->height(), 100, 1e-9);
  sizes->setAnnotative(text.get(), false);
  EXPECT_FALSE(getObjectAnnotative(text.get()));
  EXPECT_NEAR(text->height(), 100, 1e-9);
}

TEST_F(Annotative, IsUndone) {
  const OdDbObjectId id = addText();
  drawing.beginStep(L"TEST");
  sizes->setAnnotative(open<OdDbText>(id, OdDb::kForWrite).get(), true);
  drawing.endStep();
  EXPECT_TRUE(getObjectIdAnnotative(id));
  drawing.undoSteps(1);
  EXPECT_FALSE(getObjectIdAnnotative(id));
}

TEST_F(Annotative, StylesCarryAMark) {
  auto style = open<OdDbTextStyleTableRecord>(drawing.textstyle(), OdDb::kForWrite);
  auto* orientation = query<OdDbPaperOrientationPE>(style.get());
  ASSERT_TRUE(orientation);
  EXPECT_FALSE(getObjectAnnotative(style.get()));
  ASSERT_EQ(query<OdDbAnnotativeObjectPE>(style.get())->setAnnotative(style.get(), true), eOk);
  orientation->setPaperOrientation(style.get(), true);
  EXPECT_TRUE(getObjectAnnotative(style.get()) && orientation->paperOrientation(style.get()));
  EXPECT_EQ(style->xData(L"AcadAnnotative").size(), 6u);
}
