#include <filesystem>

#include "core/path.h"
#include "core/temporary_folder.h"
#include "core/write_file.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/files/support_files.h"
#include "datalink/link_record.h"
#include "editor/document.h"
#include "tables/data_link.h"

namespace {

TEST(DataLink, RangeTexts) {
  const struct {
    const wchar_t* text;
    CellArea range;  // all 0: refused
  } cases[] = {{L"A1:C10", {1, 1, 10, 3}},
               {L"c10:a1", {1, 1, 10, 3}},
               {L"B:D", {-1, 2, -1, 4}},
               {L"1:5", {1, -1, 5, -1}},
               {L"A1", {}},
               {L"A1:B2:C3", {}},
               {L"A1 :B2", {}},
               {L"1A:B2", {}},
               {L"A1;B2", {}}};
  for (const auto& one : cases) {
    CellArea range;
    EXPECT_EQ(parseCellRangeText(one.text, range), one.range.top != 0) << utf8(one.text);
    EXPECT_TRUE(range.top == one.range.top && range.left == one.range.left && range.bottom == one.range.bottom &&
                range.right == one.range.right)
        << utf8(one.text);
  }
}

// What a record says of its cells, with a sheet that has 40 rows in use.
TEST(DataLink, RecordsKnowTheirCells) {
  DataLinkRecord record;
  record.name = L"Parts";
  record.sourcePath = L"C:\\data\\book.xlsx";
  record.sheetName = L"sheet1";
  record.sheets = {{1, L"Sheet1", {1, 1, 40, 6}}};
  EXPECT_FALSE(record.isValid());
  record.linkType = DataLinkRecord::kRange;
  ASSERT_TRUE(record.setRangeText(L"B:D"));
  EXPECT_TRUE(record.isValid());
  EXPECT_EQ(record.range.bottom, 40);
  EXPECT_EQ(buildDataLinkRangeText(record), L"B:D");
  record.range.bottom = 39;
  EXPECT_EQ(buildDataLinkRangeText(record), L"B1:D39");
  EXPECT_EQ(record.connectionString(), L"C:\\data\\book.xlsx!sheet1!B:D");
  record.pathType = DataLinkRecord::kNoPath;
  record.linkType = DataLinkRecord::kEntireSheet;
  EXPECT_EQ(record.connectionString(), L"book.xlsx!sheet1");
  OdDbDataLink link;
  writeDataLinkRecord(record, link, false);
  EXPECT_EQ(link.getToolTip().find(L"data\\"), OdString::npos);  // nor does the tip tell the folder
}

TEST(DataLink, SheetsMayHaveAnExclamationMark) {
  DataLinkRecord record;
  ASSERT_TRUE(parseDataLinkConnectionString(L"book.xlsx!In!Out!A2:B2", record));
  EXPECT_EQ(record.sheetName, L"In!Out");
  EXPECT_EQ(record.rangeText, L"A2:B2");
  ASSERT_TRUE(parseDataLinkConnectionString(L"book.xlsx!In!Out", record));
  EXPECT_EQ(record.sheetName, L"In!Out");
  EXPECT_EQ(record.linkType, DataLinkRecord::kEntireSheet);
}

TEST(DataLink, AnotherFileKeepsTheCells) {
  OdDbDataLink link;
  link.setToolTip(L"Data Link\nParts\nC:\\Smith\\old.xlsx\nLink details: ");
  link.setConnectionString(L".\\old.xlsx!Parts!B2:C3");
  EXPECT_EQ(link.getToolTip(), L"Data Link\nParts\n.\\old.xlsx\nLink details: ");
  link.setSourceFileName(L"C:\\new.xlsx");
  EXPECT_EQ(link.connectionString(), L"C:\\new.xlsx!Parts!B2:C3");
}

TEST(DataLink, WorkbooksAreFoundWhereTheProjectHasMoved) {
  const TemporaryFolder folder(L"projects");
  const OdString before = joinPath(folder.path(), L"house"), now = joinPath(folder.path(), L"villa");
  ASSERT_TRUE(createFolder(joinPath(before, L"plans")) && createFolder(joinPath(before, L"tables")) &&
              writeFile(joinPath(before, L"tables\\rooms.csv"), "Hall"));
  OdDbDatabase plan;
  const auto links = open<OdDbDictionary>(plan.getDictionaryId(OdDbDataLink::kDictionary, true), OdDb::kForWrite);
  const auto link = links->setAt(L"Rooms", std::make_unique<OdDbDataLink>());
  link->setDataAdapterId(OdDbDataLink::kWorkbook);
  link->setConnectionString(joinPath(before, L"tables\\rooms.csv"));
  plan.setFilename(joinPath(before, L"plans\\plan.dxf"));
  noteFolder(plan);
  std::filesystem::rename(nativePath(before), nativePath(now));
  plan.setFilename(joinPath(now, L"plans\\plan.dxf"));
  EXPECT_EQ(resolveDataLinkFilePath(loadDataLinkRecords(false, &plan).at(0)), joinPath(now, L"tables\\rooms.csv"));
}

}  // namespace
