// Columns of a text, in the files of every version.
#include "annotation/annotative.h"
#include "core/path.h"
#include "database/block_record.h"
#include "database/extended_data.h"
#include "database/filer.h"
#include "database/files/drawing_files.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "tests/entities/drawing_test.h"

struct TextColumns : DrawingTest {
  OdDbObjectId id;
  const OdString file = makeTemporaryFile(L"dxf");
  ~TextColumns() override { removeFile(file); }

  void addText(const OdString& contents, int type, const OdDbMText::Columns& columns, double height) {
    auto text = std::make_unique<OdDbMText>();
    text->setDatabaseDefaults(&drawing);
    text->setTextHeight(2);
    text->setLocation({10, 20, 0});
    text->setContents(contents);
    text->setColumns(columns);
    text->setColumnType(type);
    text->setHeight(height);
    text->setWidth(columns.width);
    text->setColumnAutoHeight(type == OdDbMText::kDynamicColumns && columns.heights.empty());
    id = add(std::move(text));
  }
  void expectKept(OdDb::DwgVersion version) {
    const auto text = open<OdDbMText>(id);
    OdDbDatabase back(false);
    ASSERT_EQ(drawing.dxfOut(file, 16, version), eOk);
    EXPECT_EQ(std::system(("tests/database/audit.py " + nativePath(file)).c_str()), 0);
    ASSERT_EQ(back.dxfIn(file), eOk);
    EXPECT_EQ(oddbEntCountInBlockTable(back.getModelSpaceId()), 1);
    const auto again = open<OdDbMText>(back.getOdDbObjectId(id.handle()));
    ASSERT_TRUE(again);
    EXPECT_EQ(again->contents(), text->contents());
    EXPECT_TRUE(again->storedColumns() == text->storedColumns());
    EXPECT_EQ(again->storedColumnType(), text->storedColumnType());
    EXPECT_DOUBLE_EQ(again->height(), text->height());
    EXPECT_DOUBLE_EQ(again->actualWidth(), text->actualWidth());
    EXPECT_TRUE(again->xData().empty());
  }
};

TEST_F(TextColumns, StayInEveryVersion) {
  const struct {
    const wchar_t* contents;
    int type;
    OdDbMText::Columns columns;
    double height;
  } cases[] = {
      {L"one two three four five six seven eight nine ten", OdDbMText::kStaticColumns, {3, 12, 3, {}, false}, 9},
      {L"short", OdDbMText::kStaticColumns, {40, 12, 3, {}, false}, 9},
      {L"\\H0.5x;a {\\C1;red\\Pred {\\H2x;large words\\Pin} here}\\Pend",
       OdDbMText::kDynamicColumns,
       {0, 15, 1, {}, false},
       5},
      {L"may grow in other programs", OdDbMText::kDynamicColumns, {1, 40, 3, {0}, false}, 0},
      {L"left\\Nmiddle \\}\\Nright", OdDbMText::kDynamicColumns, {3, 20, 2, {8, 4, 0}, false}, 0},
  };
  for (const auto& each : cases) {
    addText(each.contents, each.type, each.columns, each.height);
    for (OdDb::DwgVersion version : {OdDb::kR14, OdDb::k2000, OdDb::k2007, OdDb::k2013, OdDb::k2018}) {
      SCOPED_TRACE(utf8(each.contents) + " " + std::to_string(version));
      expectKept(version);
    }
    open<OdDbMText>(id, OdDb::kForWrite)->erase();
  }
}

// Up to release 2013 files have a text for each column.
TEST_F(TextColumns, StayWhenTheDrawingIsChanged) {
  addText(L"left\\Nmiddle\\Nright", OdDbMText::kDynamicColumns, {3, 20, 2, {8, 4, 0}, false}, 0);
  const std::pair<const wchar_t*, OdDb::DwgVersion> files[] = {
      {L"dwg", OdDb::k2000}, {L"dwg", OdDb::k2004}, {L"dxf", OdDb::k2010}};
  for (const auto& [extension, version] : files) {
    const OdString path = makeTemporaryFile(extension);
    const auto reopened = [&](OdDbDatabase& from) {
      int leftOut = 0;
      auto back = std::make_unique<OdDbDatabase>(false);
      EXPECT_EQ(saveDrawingFile(from, path, version, leftOut, false), eOk);
      EXPECT_EQ(readDrawingFile(*back, path), eOk);
      return back;
    };
    const auto textIn = [&](OdDbDatabase& from) {
      return open<OdDbMText>(from.getOdDbObjectId(id.handle()), OdDb::kForWrite);
    };
    auto back = reopened(drawing);
    open<OdDbBlockTableRecord>(back->getModelSpaceId(), OdDb::kForWrite)
        ->appendOdDbEntity(std::make_unique<OdDbLine>());
    back = reopened(*back);
    EXPECT_EQ(textIn(*back)->contents(), L"left\\Nmiddle\\Nright");
    EXPECT_EQ(oddbEntCountInBlockTable(back->getModelSpaceId()), 2);
    textIn(*back)->setColumnType(OdDbMText::kNoColumns);
    textIn(*back)->setContents(L"left");
    back = reopened(*back);
    EXPECT_EQ(textIn(*back)->contents(), L"left");
    EXPECT_EQ(oddbEntCountInBlockTable(back->getModelSpaceId()), 2);
    removeFile(path);
  }
}

// Files of 2018 store the columns of annotative texts in their scale representations, those of other texts in the text,
// also if its extended data say that it is no longer annotative.
TEST_F(TextColumns, StayInAnnotativeTexts) {
  const OdString path = makeTemporaryFile(L"dwg");
  std::unique_ptr<OdDbDatabase> back;
  const auto reopen = [&](OdDbDatabase& from) {
    int leftOut = 0;
    EXPECT_EQ(saveDrawingFile(from, path, OdDb::k2018, leftOut, false), eOk);
    back = std::make_unique<OdDbDatabase>(false);
    EXPECT_EQ(readDrawingFile(*back, path), eOk);
    return open<OdDbMText>(back->getOdDbObjectId(id.handle()), OdDb::kForWrite);
  };
  const OdDbMText::Columns columns{3, 20, 2, {8, 4, 0}, false};
  for (const bool isAnnotative : {false, true}) {
    addText(L"left\\Nmiddle\\Nright", OdDbMText::kDynamicColumns, columns, 0);
    auto text = open<OdDbMText>(id, OdDb::kForWrite);
    registerApplication(&drawing, L"AcadAnnotative");
    text->setXData(
        {{1001, L"AcadAnnotative"}, {1000, L"AnnotativeData"}, {1002, L"{"}, {1070, 1}, {1070, 0}, {1002, L"}"}});
    if (isAnnotative) query<OdDbAnnotativeObjectPE>(text.get())->setAnnotative(text.get(), true);
    text.close();
    text = reopen(drawing);
    EXPECT_EQ(text->storedColumnType(), OdDbMText::kDynamicColumns);
    EXPECT_TRUE(text->columns() == columns);
    text->setColumnType(OdDbMText::kNoColumns);
    text.close();
    EXPECT_EQ(reopen(*std::unique_ptr(std::move(back)))->storedColumnType(), OdDbMText::kNoColumns);
  }
  removeFile(path);
}
