// Formulas of workbooks, and sheets as libraries for reports write them.
#include "packages/formula.h"

#include <gtest/gtest.h>

#include "core/path.h"
#include "packages/archive.h"

TEST(Formulas, ComputeWhatListsOfPartsNeed) {
  // Stands in for a workbook: a cell holds ten times its row plus its column, so B2 is 22 and C2
  // is 23. Row 1 holds texts, and the one other sheet that exists has 100 in every cell.
  const auto cells = [](std::string_view sheet, int row, int column) -> std::optional<FormulaCell> {
    if (!sheet.empty()) return sheet == "My parts" ? std::optional(FormulaCell{100, true}) : std::nullopt;
    if (row == 1) return FormulaCell{0, false, true};  // headings
    return FormulaCell{double(10 * row + column), true};
  };
  // Texts are left out of ranges, so SUM gives 22 + 32 + 7 and PRODUCT of headings alone is 0, but
  // B1+1 has no value. The minus sign binds before the power, which makes -2^2 equal 4. An unknown
  // function or sheet, a division by zero and a missing bracket give no value at all.
  const struct {
    const char* formula;
    std::optional<double> value;
  } cases[] = {{"B2*C2", 22 * 23},
               {"SUM($B$1:B3,7)", 22 + 32 + 7},
               {"-2^2+10%", 4.1},
               {"2*(B2-'My parts'!A1)/4", -39},
               {"ROUND(AVERAGE(B2:C2)*MAX(1,2),0)", 45},
               {"ROUND(42.5*0.19,2)", 8.08},
               {"PRODUCT(B1:C1)", 0},
               {"B1+1", std::nullopt},
               {"VLOOKUP(B2,A1:C3,2)", std::nullopt},
               {"1/0", std::nullopt},
               {"Other!A1", std::nullopt},
               {"SUM(B2", std::nullopt}};
  for (const auto& [formula, value] : cases) {
    const auto got = computeFormula(formula, cells);
    ASSERT_EQ(got.has_value(), value.has_value()) << formula;
    if (value) {
      EXPECT_NEAR(*got, *value, 1e-12) << formula;
    }
  }
  // Only the length is wrong here: one character above the limit, though the formula is just 1.
  EXPECT_FALSE(computeFormula("1" + std::string(longestFormula, ' '), cells));  // those of strangers never end
}

// As libraries write it: with prefixes, and cells without their places.
static OdString bookWithRow(const std::string& cells) {
  // Builds the smallest workbook with one sheet and one row. Cells get their columns from their
  // order alone. The caller removes the file.
  const OdString file = makeTemporaryFile(L"book") + L".xlsx";
  const std::string space = "http://schemas.openxmlformats.org/";
  ArchiveWriter archive(file);
  archive.add(L"xl/workbook.xml", "<x:workbook xmlns:x=\"" + space + "spreadsheetml/2006/main\" xmlns:rel=\"" + space +
                                      "officeDocument/2006/relationships\"><x:sheets><x:sheet name=\"Parts\" "
                                      "sheetId=\"1\" rel:id=\"r1\"/></x:sheets></x:workbook>");
  archive.add(L"xl/_rels/workbook.xml.rels",
              "<Relationships xmlns=\"" + space + "package/2006/relationships\"><Relationship Id=\"r1\" Type=\"" +
                  space + "officeDocument/2006/relationships/worksheet\" Target=\"sheet.xml\"/></Relationships>");
  archive.add(L"xl/sheet.xml", "<x:worksheet xmlns:x=\"" + space + "spreadsheetml/2006/main\"><x:sheetData><x:row>" +
                                   cells + "</x:row></x:sheetData></x:worksheet>");
  EXPECT_TRUE(archive.close());
  return file;
}

TEST(Workbooks, OfLibrariesHavePrefixesAndNoResults) {
  // A1 is 2 and B1 is 5; C1 has a formula but no stored result, so 10 must be computed on reading.
  // After A1 becomes 20, saving has to store 100. NOW() in D1 must not get in the way of either.
  const OdString file = bookWithRow(
      "<x:c><x:v>2</x:v></x:c><x:c><x:v>5</x:v></x:c><x:c><x:f>A1*B1</x:f></x:c><x:c><x:f>NOW()</x:f></x:c>");
  Workbook book;
  ASSERT_TRUE(book.open(file)) << utf8(book.error());
  EXPECT_EQ(book.sheet(0).name(), L"Parts");
  EXPECT_EQ(book.sheet(0).text(1, 3), L"10");
  book.sheet(0).setText(1, 1, L"20");
  ASSERT_TRUE(book.save(file));
  Workbook saved;
  ASSERT_TRUE(saved.open(file));
  EXPECT_EQ(saved.sheet(0).text(1, 3), L"100");
  removeFile(file);
}

// Spreadsheets round otherwise, as their users have chosen.
TEST(Workbooks, KeepResultsThatDontDependOnWhatChanged) {
  // In binary, 0.5-0.4-0.1 is not quite 0, so computing C1 anew would replace the stored 0 by a
  // tiny number.
  const OdString file = bookWithRow(
      "<x:c><x:v>0.5</x:v></x:c><x:c><x:v>0.4</x:v></x:c><x:c><x:f>A1-B1-0.1</x:f><x:v>0</x:v></x:c>"
      "<x:c><x:v>7</x:v></x:c><x:c><x:f>D1*2</x:f><x:v>14</x:v></x:c><x:c><x:f>E1+1</x:f><x:v>15</x:v></x:c>");
  Workbook book, again;
  ASSERT_TRUE(book.open(file));
  book.sheet(0).setText(1, 7, L"Bolt");
  ASSERT_TRUE(book.save(file) && again.open(file));
  EXPECT_EQ(again.sheet(0).text(1, 3), L"0");
  // D1 feeds E1, and E1 feeds F1: 8 gives 16 and then 17. C1 doesn't depend on it and keeps its 0.
  again.sheet(0).setText(1, 4, L"8");
  ASSERT_TRUE(again.save(file));
  EXPECT_EQ(again.sheet(0).text(1, 3), L"0");
  EXPECT_EQ(again.sheet(0).text(1, 6), L"17");
  removeFile(file);
}
