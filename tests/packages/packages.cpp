/*
 * Checks archives, workbooks, files of separated values and number formats by writing real files
 * and reading them back. Each test of the fixture works in a temporary folder of its own.
 * Workbooks come from a Python script or are put together from XML parts with ArchiveWriter, and
 * the script also tells what another reader finds in a saved one. Several tests save over the file
 * that was opened, since what wasn't changed has to survive that.
 */
#include <filesystem>

#include "core/path.h"
#include "core/write_file.h"
#include "packages/archive.h"
#include "packages/number_format.h"
#include "packages/workbook.h"

namespace {

struct Packages : testing::Test {
  // Runs after a failed ASSERT as well, so the folder goes in any case.
  ~Packages() override { std::system(("rm -r " + nativePath(folder)).c_str()); }
  // The temporary file only serves to find a free name; it has to go before a folder can take its
  // place.
  OdString folder = [] {
    const OdString name = makeTemporaryFile(L"packages");
    removeFile(name);
    createFolder(name);
    return name;
  }();
  OdString path(const wchar_t* name) const { return joinPath(folder, name); }
  std::string output(const std::string& command) const {
    std::string text;
    FILE* pipe = popen(command.c_str(), "r");
    // The character is kept as an int, because EOF has to differ from every byte.
    for (int c; (c = std::fgetc(pipe)) != EOF;) text += char(c);
    pclose(pipe);
    return text;
  }
};

TEST_F(Packages, ArchivesKeepFilesBehindAPassword) {
  const OdString file = path(L"a.zip");
  writeFile(path(L"plan.dxf"), "0\nEOF\n");
  {
    // The block ends the writer before the archive is opened for reading. The backslash in the
    // first name comes back as a slash.
    ArchiveWriter writer(file, L"geheim");
    EXPECT_TRUE(writer.addFile(L"house\\plan.dxf", path(L"plan.dxf")));
    EXPECT_TRUE(writer.add(L"łist.txt", std::string(100000, 'x')));
    EXPECT_TRUE(writer.close()) << utf8(writer.error());
  }
  std::string bytes;
  Archive archive;
  // A wrong password shows only when a file is read; opening the archive still succeeds.
  ASSERT_TRUE(archive.open(file, L"falsch"));
  EXPECT_FALSE(archive.read(L"house/plan.dxf", bytes));
  ASSERT_TRUE(archive.open(file, L"geheim"));
  EXPECT_EQ(archive.names(), (std::vector<OdString>{L"house/plan.dxf", L"łist.txt"}));
  // The password is right, but the file has 100000 bytes and the caller allows 1000.
  EXPECT_FALSE(archive.read(L"łist.txt", bytes, 1000));
  EXPECT_TRUE(archive.read(L"house/plan.dxf", bytes)) << utf8(archive.error());
  EXPECT_EQ(bytes, "0\nEOF\n");
}

TEST_F(Packages, ArchivesAreWrittenWholeOrNotAtAll) {
  writeFile(path(L"old.zip"), "old");
  // Neither a path that leads out of the folder nor a name with a colon may enter an archive. One
  // refused name spoils the whole: later files are still taken, but close() fails and the old file
  // stays.
  for (const wchar_t* name : {L"../outside.txt", L"C: 2.txt"}) {
    ArchiveWriter writer(path(L"old.zip"));
    EXPECT_FALSE(writer.add(name, "x"));
    EXPECT_TRUE(writer.add(L"list.txt", "x"));
    EXPECT_FALSE(writer.close());
  }
  ArchiveWriter writer(path(L"old.zip"));
  EXPECT_FALSE(writer.addFile(L"missing", path(L"missing")));
  EXPECT_FALSE(writer.close());
  // Even a complete archive must not replace a file that its owner may only read.
  std::filesystem::permissions(nativePath(path(L"old.zip")), std::filesystem::perms::owner_read);
  ArchiveWriter whole(path(L"old.zip"));
  EXPECT_TRUE(whole.add(L"list.txt", "x"));
  EXPECT_FALSE(whole.close());  // it is write-protected
  std::string bytes;
  EXPECT_TRUE(readFile(path(L"old.zip"), bytes));
  EXPECT_EQ(bytes, "old");
}

TEST_F(Packages, WorkbooksOfOthersAreReadAndChanged) {
  const OdString file = path(L"parts.xlsx");
  ASSERT_EQ(std::system(("tests/packages/workbook.py make " + nativePath(file)).c_str()), 0);
  Workbook book;
  ASSERT_TRUE(book.open(file)) << utf8(book.error());
  ASSERT_EQ(book.sheetCount(), 2);
  // Sheets are found whatever the case of their names; another test asks for this one as Parts.
  Sheet& sheet = *book.findSheet(L"parts");
  EXPECT_EQ(areaToText(sheet.usedArea()), L"A1:D6");
  EXPECT_EQ(sheet.text(2, 2), L"12.50 €");
  EXPECT_EQ(sheet.text(2, 3), L"2024-02-29");
  EXPECT_EQ(sheet.text(3, 2), L"-3");
  EXPECT_EQ(sheet.text(5, 1), L"wide\r\nrow");
  const CellLook look = sheet.look(1, 1);
  EXPECT_EQ(look.font, L"Arial");
  EXPECT_EQ(look.size, 14);
  EXPECT_TRUE(look.bold && look.underlined && !look.italic);
  EXPECT_EQ(look.fontColor, 0x0000FFu);
  EXPECT_EQ(look.fillColor, 0x00FFFFu);
  EXPECT_EQ(look.horizontal, kPlaceCenter);
  EXPECT_EQ(look.vertical, kPlaceTop);
  // Any cell of a merged area leads to the whole: row 6, column 2 is B6, the last one of A5:B6.
  EXPECT_EQ(areaToText(sheet.mergedArea(6, 2)), L"A5:B6");
  EXPECT_NEAR(sheet.columnWidth(2), 108.75, 5);
  EXPECT_EQ(sheet.rowHeight(2), 30);
  EXPECT_FALSE(sheet.isProtected());
  EXPECT_TRUE(book.findSheet(L"Locked")->isProtected());

  // The leading space and the signs that mean something in XML have to survive the way through the
  // file.
  sheet.setText(2, 1, L" Gewinde <M8> & Mutter");
  sheet.setText(2, 2, L"13.00 €");
  // E9 lies outside the used area A1:D6, so its row and cell have to be made.
  sheet.setText(9, 5, L"1.5");
  sheet.setText(3, 1, L"");
  ASSERT_TRUE(book.save(file)) << utf8(book.error());
  // The typed 13.00 € arrives as the number 13 under the old format of the cell. The formula, the
  // font and the merged area are still there after saving.
  EXPECT_EQ(output("tests/packages/workbook.py show " + nativePath(file)),
            " Gewinde <M8> & Mutter|13|#,##0.00 \"€\"|=B2*2|1.5|Arial|1|A5:B6|None\n");
}

// A small file may ask for more than any machine has.
TEST_F(Packages, WorkbooksOfStrangersTakeLittle) {
  // Repeats a piece 300000 times, which packs into a small archive but is large once unpacked.
  const auto many = [](const std::string& text) {
    std::string all;
    for (int i = 0; i < 300000; ++i) all += text;
    return all;
  };
  ArchiveWriter writer(path(L"large.xlsx"));
  // All entries point to the same part, so they count as one sheet.
  writer.add(L"xl/workbook.xml", "<workbook><sheets>" + many("<sheet r:id='a'/>") + "</sheets></workbook>");
  writer.add(L"xl/_rels/workbook.xml.rels",
             "<Relationships><Relationship Id='a' Type='/worksheet' Target='a.xml'/>"
             "<Relationship Id='t' Type='/sharedStrings' Target='t.xml'/></Relationships>");
  writer.add(L"xl/a.xml", "<worksheet><sheetData><row><c t='s'><v>0</v></c><c t='str'><v>" + many("a") +
                              "</v></c><c t='inlineStr'><is>" + many("<r><t>a</t></r>") +
                              "</is></c></row></sheetData></worksheet>");
  // The runs are nested 300000 deep, and the text before them must still be read.
  writer.add(L"xl/t.xml", "<sst><si><t>Bolt</t>" + many("<r>") + many("</r>") + "</si></sst>");
  ASSERT_TRUE(writer.close()) << utf8(writer.error());
  Workbook book;
  ASSERT_TRUE(book.open(path(L"large.xlsx"))) << utf8(book.error());
  EXPECT_EQ(book.sheetCount(), 1);
  EXPECT_EQ(book.sheet(0).text(1, 1), L"Bolt");
  for (int column : {2, 3}) EXPECT_EQ(book.sheet(0).text(1, column), OdString(32767, L'a'));  // no cell holds more
}

TEST_F(Packages, MergedCellsHeadingsAndFormulasAreFound) {
  ArchiveWriter writer(path(L"merged.xlsx"));
  writer.add(L"xl/workbook.xml", "<workbook><sheets><sheet r:id='a'/></sheets></workbook>");
  writer.add(L"xl/_rels/workbook.xml.rels",
             "<Relationships><Relationship Id='a' Type='/worksheet' Target='a.xml'/></Relationships>");
  writer.add(L"xl/_rels/a.xml.rels", "<Relationships><Relationship Target='tables/t.xml'/></Relationships>");
  writer.add(L"xl/tables/t.xml", "<table ref='F2:G9'/>");
  // The merged areas are neither sorted nor of one shape, so finding the right one can't rest on
  // their order in the file.
  writer.add(L"xl/a.xml",
             "<worksheet><sheetData><row><c><f t='array' ref='A1:A3'>D1:D3</f></c></row></sheetData>"
             "<mergeCells><mergeCell ref='B5:C5'/><mergeCell ref='A3:D4'/>"
             "<mergeCell ref='D5:D9'/><mergeCell ref='B1:B2'/></mergeCells></worksheet>");
  ASSERT_TRUE(writer.close());
  Workbook book;
  ASSERT_TRUE(book.open(path(L"merged.xlsx"))) << utf8(book.error());
  // Takes the row first, unlike the names of cells: 4, 3 is C4. A cell that isn't merged gives
  // itself, as A5 does.
  const auto areaAt = [&](int row, int column) { return areaToText(book.sheet(0).mergedArea(row, column)); };
  EXPECT_EQ(areaAt(2, 2), L"B1:B2");
  EXPECT_EQ(areaAt(4, 3), L"A3:D4");
  EXPECT_EQ(areaAt(5, 1), L"A5");
  EXPECT_EQ(areaAt(5, 3), L"B5:C5");
  EXPECT_EQ(areaAt(8, 4), L"D5:D9");
  EXPECT_EQ(areaAt(3, 1), L"A3:D4");
  // The table starts at F2, so row 2 has its headings, while G3 is already data.
  EXPECT_TRUE(book.sheet(0).namesColumn(2, 7));
  EXPECT_FALSE(book.sheet(0).namesColumn(3, 7));
  // The formula is stored in A1 alone but fills A1:A3, so A3 counts as having one and A4 doesn't.
  EXPECT_TRUE(book.sheet(0).hasFormula(3, 1) && !book.sheet(0).hasFormula(4, 1));  // one fills several cells
}

TEST_F(Packages, TextsInTheFormatOfTheirCellStayNumbers) {
  const OdString file = path(L"parts.xlsx");
  ASSERT_EQ(std::system(("tests/packages/workbook.py make " + nativePath(file)).c_str()), 0);
  Workbook book;
  ASSERT_TRUE(book.open(file));
  Sheet& sheet = *book.findSheet(L"Parts");
  // The cell shows dates, so a typed date and the bare count of days mean the same: 46022 is 671
  // days after 45351, which is February 29, 2024.
  for (const wchar_t* text : {L"2025-12-31", L"46022"}) {
    sheet.setText(2, 3, text);
    EXPECT_EQ(sheet.text(2, 3), L"2025-12-31") << utf8(text);
  }
}

TEST_F(Packages, NumbersOfPartsKeepTheirDigits) {
  const OdString list = path(L"parts.csv"), workbook = path(L"parts.xlsx");
  writeFile(list, "Number;Name\nTBD;Bolt\n");
  ASSERT_EQ(std::system(("tests/packages/workbook.py make " + nativePath(workbook)).c_str()), 0);
  const struct {
    // A leading zero or more digits than a double can hold would be lost in a number, so such
    // entries stay texts. 1.10 becomes the number 1.1 in a workbook, while a file of values keeps
    // what was typed.
    const wchar_t *typed, *inWorkbook;
  } cases[] = {{L"0112", L"0112"}, {L"12345678901234567", L"12345678901234567"}, {L"1.10", L"1.1"}};
  for (const auto& [typed, inWorkbook] : cases) {
    for (const OdString& file : {list, workbook}) {
      Workbook book;
      ASSERT_TRUE(book.open(file));
      book.sheet(0).setText(2, 1, typed);
      ASSERT_TRUE(book.save(file) && book.open(file));
      EXPECT_EQ(book.sheet(0).text(2, 1), OdString(file == list ? typed : inWorkbook));
    }
  }
}

TEST_F(Packages, FilesOfValuesKeepTheirForm) {
  const OdString file = path(L"parts.csv");
  // The quotes around Name aren't needed, yet they must still be there after saving, as lines are
  // not to change beyond the edited value.
  writeFile(file, "\"Name\";Price\n\"Bolt; \"\"M8\"\"\";1,50\n");
  Workbook book;
  ASSERT_TRUE(book.open(file));
  EXPECT_EQ(book.sheet(0).name(), L"parts");
  EXPECT_EQ(book.sheet(0).text(2, 1), L"Bolt; \"M8\"");
  book.sheet(0).setText(2, 2, L"2,50");
  book.sheet(0).setText(3, 1, L"Nut");
  ASSERT_TRUE(book.save(file));
  std::string bytes;
  readFile(file, bytes);
  EXPECT_EQ(bytes, "\"Name\";Price\n\"Bolt; \"\"M8\"\"\";2,50\nNut\n");
  book.sheet(0).setPlainText(1, 1, L"0013");         // a text to the program that reads it next
  // The first line now has more commas than semicolons. If the comma were taken as the separator
  // on reading, 2,50 would fall apart.
  book.sheet(0).setText(1, 2, L"Price, net, each");  // the first line tells what stands between the values
  ASSERT_TRUE(book.save(file) && book.open(file));
  EXPECT_EQ(book.sheet(0).text(2, 2), L"2,50");
  EXPECT_TRUE(readFile(file, bytes) && bytes.starts_with("\"0013\";"));
  // A title above the table may have no separator, an open quote or commas of its own. Taking the
  // comma would split the last line into Bolt;1 and 50.
  for (const char* title : {"Parts of hall 3", "Parts 2\" and larger, north;", "1,5;2,5"}) {
    writeFile(file, title + std::string("\nName;Price\nBolt;1,50\n"));
    ASSERT_TRUE(book.open(file));
    EXPECT_EQ(book.sheet(0).text(3, 2), L"1,50");
  }
  writeFile(file, "sep=|\nName|Price, net\nBolt|1,50\n");
  ASSERT_TRUE(book.open(file));
  EXPECT_EQ(book.sheet(0).text(2, 2), L"Price, net");
  // The line that names the separator stays row 1, so that rows match the lines of the file, but
  // it has no height. The headings are therefore in row 2.
  EXPECT_TRUE(book.sheet(0).rowHeight(1) == 0 && book.sheet(0).rowHeight(2) > 0);
  book.sheet(0).setText(3, 2, L"2,50");
  ASSERT_TRUE(book.save(file) && readFile(file, bytes));
  EXPECT_EQ(bytes, "sep=|\nName|Price, net\nBolt|2,50\n");
  const std::string outline(40000, '1');  // longer than what a workbook's cell holds
  // The vertical tab is part of a value and doesn't end the line. The line ends of the file, here
  // with a carriage return, are kept.
  writeFile(file, "Plot;Outline\r\nWest\vgate;" + outline + "\r\n");
  ASSERT_TRUE(book.open(file));
  book.sheet(0).setText(1, 1, L"Name");
  ASSERT_TRUE(book.save(file) && readFile(file, bytes));
  EXPECT_EQ(bytes, "Name;Outline\r\nWest\vgate;" + outline + "\r\n");
  const std::string letters = "Bolt;1\n\x8Elu\x9Dou\xE8k\xFD;2\n";  // of another code page than ours, perhaps
  writeFile(file, letters);
  ASSERT_TRUE(book.open(file));
  book.sheet(0).setText(1, 1, L"Bolt \u2265 M5");
  // The new text has a sign that the encoding of the file may not be able to hold. Saving fails
  // rather than change the other letters, and the file keeps its bytes.
  EXPECT_FALSE(book.save(file));
  EXPECT_TRUE(readFile(file, bytes) && bytes == letters);
  // The length is given because the text is full of zero bytes, at the first of which it would
  // otherwise end. There is no byte order mark.
  const std::string unmarked("B\0o\0l\0t\0;\0001\0\n\0", 14);  // UTF-16
  writeFile(file, unmarked);
  ASSERT_TRUE(book.open(file));
  book.sheet(0).setText(1, 2, L"2");
  EXPECT_FALSE(book.save(file));
  EXPECT_TRUE(readFile(file, bytes) && bytes == unmarked);
  writeFile(file, "Bolt;1\n");
  ASSERT_TRUE(book.open(file));
  // Plain letters leave the file without a mark. The first text beyond them makes it UTF-8 with a
  // mark in front, so that other programs read the letters rightly.
  for (const bool isPlain : {true, false}) {
    book.sheet(0).setText(1, 1, isPlain ? L"Nut" : L"Größe");
    ASSERT_TRUE(book.save(file) && readFile(file, bytes));
    EXPECT_EQ(bytes, isPlain ? "Nut;1\n" : "\xEF\xBB\xBFGröße;1\n");
  }
  writeFile(file, "Door;900\n\";950\nGate;1200\n");  // a quote that nothing closes says "the same as above"
  ASSERT_TRUE(book.open(file));
  // If the open quote ran on to the end of the file, Gate would be swallowed and row 3 would be
  // empty.
  EXPECT_EQ(book.sheet(0).text(3, 1), L"Gate");
  book.sheet(0).setText(3, 2, L"12\" wide");
  ASSERT_TRUE(book.save(file) && book.open(file));
  EXPECT_EQ(book.sheet(0).text(3, 1), L"Gate");
}

TEST_F(Packages, ANewWorkbookIsReadByOthers) {
  Workbook book;
  book.renameSheet(0, L"Parts");
  // In workbooks _x0041_ is an escape for the letter A. To stay as typed, its first underscore is
  // written as _x005F_, which is what the script shows below. setPlainText also keeps 007 from
  // becoming a number.
  book.sheet(0).setPlainText(2, 1, L"007_x0041_");
  EXPECT_EQ(book.sheet(0).text(2, 1), L"007_x0041_");
  book.sheet(0).setText(2, 2, L"7");
  ASSERT_TRUE(book.save(path(L"new.xlsx")));
  EXPECT_EQ(output("tests/packages/workbook.py show " + nativePath(path(L"new.xlsx"))),
            "007_x005F_x0041_|7|General|None|None|Calibri|0||None\n");
  writeFile(path(L"old.xls"), "\xD0\xCF\x11\xE0 old");
  EXPECT_FALSE(book.open(path(L"old.xls")));
  EXPECT_FALSE(book.error().empty());
}

TEST(NumberFormat, ShowsNumbersAsSpreadsheetsDo) {
  // Some results follow the habits of spreadsheets: day 60 is a February 29 that 1900 never had,
  // so 61 is March 1. A value that rounds to nothing loses its minus sign, and a time just before
  // midnight rounds to 00:00. Two commas after the digits divide by a million, [h] counts on past
  // 24, and a date out of range fills the cell with signs.
  const struct {
    double value;
    const wchar_t *format, *shown;
  } cases[] = {
      {1234567.891, L"General", L"1234567.891"},
      {1e20, L"General", L"1E+20"},
      {0.1 + 0.2, L"General", L"0.3"},
      {1234.5, L"#,##0.00", L"1,234.50"},
      {-1234.5, L"#,##0;(#,##0)", L"(1,235)"},
      {0.5, L"0%", L"50%"},
      {12345, L"0.00E+00", L"1.23E+04"},
      {0.5, L"#.##", L".5"},
      {5, L"000", L"005"},
      {-0.001, L"0.00", L"0.00"},
      {1234567, L"0.0,,\" M\"", L"1.2 M"},
      {5.25, L"# ?/?", L"5 1/4"},
      {7, L"[<5]\"few\";\"many\"", L"many"},
      {0, L"0;-0;\"none\"", L"none"},
      {60, L"yyyy-mm-dd", L"1900-02-29"},
      {61, L"d mmm yyyy", L"1 Mar 1900"},
      {45351.75, L"dddd, mmmm d, yyyy h:mm AM/PM", L"Thursday, February 29, 2024 6:00 PM"},
      {1.5, L"[h]:mm:ss", L"36:00:00"},
      {0.99999999, L"hh:mm", L"00:00"},
      {1234.5, L"[$€-407] #,##0.0", L"€ 1,234.5"},
      {12.5, L"###-####", L"-13"},
      {5, L"0\\", L"5"},
      {1e300, L"d mmmm", L"########"},
  };
  for (const auto& [value, format, shown] : cases) EXPECT_EQ(shownNumber(value, format), shown) << utf8(format);
  // The fourth section of a format is for texts, with @ for the text itself. A format without one
  // leaves the text as it is.
  EXPECT_EQ(shownText(L"abc", L"0;0;0;\"<\"@\">\""), L"<abc>");
  EXPECT_EQ(shownText(L"abc", L"0.00"), L"abc");
}

}  // namespace
