/*
 * Checks drawing tables from their geometry to their storage: which cell lies at a point, what
 * fields and formulas show, what becomes of them as rows, columns and copied cells change, and
 * whether a saved table reads back the same. Tests typically build a loose table with grid(), fill
 * it and hand it to addTable(), which moves it into the current space and leaves an id. From then
 * on the table is opened by that id for one statement at a time, so that a change is finished
 * before its result is read. Formulas name cells by letter and one-based row, while the methods
 * take zero-based rows and columns: B3 is (2, 1).
 */
#include <filesystem>
#include "database/block_record.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/files/drawing_files.h"
#include "database/summary_info.h"
#include "entities/line.h"
#include "table/cell_editing.h"
#include "tables/cell_text.h"
#include "tables/field_evaluation.h"
#include "tables/selected_cells.h"
#include "tables/table.h"
#include "tables/text_fields.h"

// The table has three rows of 10 and two columns of 50. Turned by a quarter, its rows advance
// along x and its columns along y, both from 100. The point (125, 170) is therefore 25 down the
// rows and 70 along the width, which is row 2 and column 1.
TEST(Tables, FindTheirCellsAndGrowWithTheirTexts) {
  OdDbDatabase drawing;
  auto table = std::make_unique<OdDbTable>();
  ASSERT_EQ(table->setGrid({10, 10, 10}, {50, 50}), eOk);
  ASSERT_EQ(table->mergeCells(0, 0, 0, 1), eOk);
  // Row 3 is one past the last of the three rows; the merge is refused as a whole.
  EXPECT_EQ(table->mergeCells(0, 0, 3, 0), eInvalidInput);
  ASSERT_EQ(table->makeBlock(drawing), eOk);
  table->setPosition({100, 100, 0});
  table->setRotation(OdaPI / 2);  // rows lead to the right

  int row, column;
  ASSERT_TRUE(table->cellAt({125, 170, 0}, OdGeVector3d::kZAxis, row, column));
  EXPECT_EQ(std::pair(row, column), std::pair(2, 1));
  // By its measures this point is in row 0, column 1, but a merged cell answers with its top left
  // one.
  ASSERT_TRUE(table->cellAt({105, 170, 0}, OdGeVector3d::kZAxis, row, column));
  EXPECT_EQ(std::pair(row, column), std::pair(0, 0));  // merged
  // One unit before the edge where the first column starts, so no cell is hit.
  EXPECT_FALSE(table->cellAt({125, 99, 0}, OdGeVector3d::kZAxis, row, column));
  // The point is 5 above the plane of the table and is brought down along the given direction
  // before the cell is looked up.
  EXPECT_TRUE(table->cellAt({125, 170, 5}, OdGeVector3d::kZAxis, row, column));
  EXPECT_EQ(table->setTextString(3, 0, L"outside"), eInvalidInput);

  const OdString longText(900, L'x');
  ASSERT_EQ(table->setTextString(2, 1, longText), eOk);
  EXPECT_EQ(table->textString(2, 1), longText);
  EXPECT_EQ(table->textString(1, 1), L"");
  ASSERT_EQ(table->setTextString(2, 0, L"one\\Ptwo\\Pthree"), eOk);
  // Heights follow the texts only once the layout is made. Row 2 has to hold three paragraphs and
  // grows beyond its 10, while row 1, which is empty, keeps its height.
  table->generateLayout();
  EXPECT_GT(table->rowHeight(2), 15);
  EXPECT_EQ(table->rowHeight(1), 10);
}

namespace {

// Takes over the table and returns its id, by which callers open it again. The style of the
// drawing is set before the table is appended, so the table has one by the time it becomes part of
// the space.
OdDbObjectId addTable(OdDbDatabase& drawing, std::unique_ptr<OdDbTable> table) {
  table->setTableStyle(drawing.tablestyle());
  auto space = open<OdDbBlockTableRecord>(drawing.currentSpaceId(), OdDb::kForWrite);
  return space->appendOdDbEntity(std::move(table))->objectId();
}

// Rows are 10 high and columns 40 wide; the tests on grips count on these measures. The table
// belongs to no drawing yet.
std::unique_ptr<OdDbTable> grid(int rows, int columns) {
  auto table = std::make_unique<OdDbTable>();
  table->setGrid(std::vector<double>(size_t(rows), 10), std::vector<double>(size_t(columns), 40));
  return table;
}

// Wraps an expression into the field code of a formula, without any earlier results. What follows
// the closing bracket, such as a \f format, can't be given here; tests that need one write the
// whole code themselves.
FieldText formula(const OdString& expression) { return {L"%<\\AcExpr (" + expression + L")>%", {}}; }

}  // namespace

// Each asks for the next one out of many brackets: the program's stack would end long before the list does.
TEST(Tables, RefuseFormulasOfManyCellsAndBrackets) {
  OdDbDatabase drawing;
  constexpr int rows = 300, brackets = 190;
  auto made = grid(rows, 1);
  made->setTextString(rows - 1, 0, L"7");
  for (int row = 0; row + 1 < rows; ++row) {
    // The row is zero-based and names are one-based, so the cell below row 0 is A2, hence the 2.
    // The last row holds the 7 on which the whole chain rests.
    const OdString next = formatText(L"A%d", row + 2);
    made->setField(row, 0, formula(OdString(brackets, L'(') + next + OdString(brackets, L')')));
  }
  const auto table = open<OdDbTable>(addTable(drawing, std::move(made)), OdDb::kForWrite);
  table->evaluateFields();
  // The last formula is a single step away from the 7 and gets its result. The first one would
  // have to go through 299 formulas of 190 brackets each, and shows the mark of a failed formula
  // instead.
  EXPECT_EQ(table->textString(rows - 2, 0), L"7");
  EXPECT_EQ(table->textString(0, 0), L"####");
}

TEST(Tables, KeepTheDayOnWhichTheyWereDated) {
  OdDbDatabase drawing;
  auto made = grid(2, 1);
  TableContent date;
  date.type = TableContent::kField;
  date.field.code = L"%<\\AcVar Date>%";
  // A field with this setting is left out when the fields are updated for saving, so the stored
  // day remains. The second cell allows any moment and is evaluated.
  date.field.moments = kOnDemand;
  date.shown = L"21/04/2020";
  date.value = OdValue(date.shown);
  made->setContents(0, 0, {date});
  // The same content is used again with another code, so this cell starts with the date as its
  // text, too. That it ends as dashes shows that it was really evaluated: the drawing has no
  // title.
  date.field.code = L"%<\\AcVar Title>%";
  date.field.moments = kAnyMoment;
  made->setContents(1, 0, {date});
  const OdDbObjectId id = addTable(drawing, std::move(made));
  updateTextFields(drawing, kWhenSaved);
  EXPECT_EQ(open<OdDbTable>(id)->textString(0, 0), L"21/04/2020");
  EXPECT_EQ(open<OdDbTable>(id)->textString(1, 0), L"----");
}

TEST(Tables, KeepTheirSheetNumberWhenAnotherTextIsTypedBesideIt) {
  OdDbDatabase drawing;
  const OdString number = L"%<\\AcSm.16.2 Sheet.Number>%", title = L"%<\\AcVar Title>%";
  FieldText theirs{L"Sheet " + number + L" " + title, {}}, typed{L"Page " + number + L" " + title, {}};
  theirs.last = {{number, L"7"}, {title, L"Walls"}};
  // Hands the earlier results on to a text that contains the same codes, although the words around
  // them differ. The sheet number can then show its 7 without being worked out again.
  typed.takeResultsFrom(theirs);
  auto made = grid(1, 1);
  made->setField(0, 0, typed);
  const OdDbObjectId id = addTable(drawing, std::move(made));
  // The title is read from the drawing, which has none yet: the earlier result "Walls" does not
  // come through, and dashes show. Only the 7 is kept from before.
  EXPECT_EQ(open<OdDbTable>(id)->textString(0, 0), L"Page 7 ----");
  OdDbDatabaseSummaryInfo info;
  info.title = L"Doors";
  oddbPutSummaryInfo(info, &drawing);
  updateTextFields(drawing, kWhenSaved);
  EXPECT_EQ(open<OdDbTable>(id)->textString(0, 0), L"Page 7 Doors");
}

// What was typed stays behind capital letters, also when the table is scaled, and codes keep theirs.
TEST(Tables, ShowTextsInOtherLetters) {
  OdDbDatabase drawing;
  auto made = grid(1, 1);
  // Holds what a change of letters could damage: a paragraph code, a font name, a text height and
  // a character written by its number.
  made->setTextString(0, 0, L"steel Door\\P{\\fArial|b1;wide} {\\H6;900 mm} \\U+00e9");
  made->setDataFormat(0, 0, OdValue::kString, OdValue::kUnitless, L"%tc1");
  // The scale reaches into the text: the height code \H6 has to show as \H12 in each of the cases.
  made->setScaleFactors({2, 2, 2});
  const OdDbObjectId id = addTable(drawing, std::move(made));
  EXPECT_EQ(open<OdDbTable>(id)->textString(0, 0), L"STEEL DOOR\\P{\\fArial|b1;WIDE} {\\H12;900 MM} \u00c9");
  // With %tc1 all letters are capitals, with %tc2 all are small. %tc3 raises just the first letter
  // of the text and leaves the others as typed, and %tc4 raises the first letter of each word, so
  // that "mm" becomes "Mm". A character written by its number turns into the capital itself where
  // it is raised, and keeps its code otherwise. The empty format brings back the typed letters,
  // which proves that the earlier formats did not overwrite them.
  const std::pair<const wchar_t*, const wchar_t*> cases[] = {
      {L"%tc2", L"steel door\\P{\\fArial|b1;wide} {\\H12;900 mm} \\U+00e9"},
      {L"%tc3", L"Steel Door\\P{\\fArial|b1;wide} {\\H12;900 mm} \\U+00e9"},
      {L"%tc4", L"Steel Door\\P{\\fArial|b1;Wide} {\\H12;900 Mm} \u00c9"},
      {L"", L"steel Door\\P{\\fArial|b1;wide} {\\H12;900 mm} \\U+00e9"}};
  for (const auto& [format, shown] : cases) {
    open<OdDbTable>(id, OdDb::kForWrite)->setDataFormat(0, 0, OdValue::kString, OdValue::kUnitless, format);
    EXPECT_EQ(open<OdDbTable>(id)->textString(0, 0), shown);
  }
}

// Title blocks are shared by all sheets.
TEST(Tables, TellOfTheSheetOnThePage) {
  OdDbDatabase drawing;
  auto block = std::make_unique<OdDbBlockTableRecord>();
  block->setName(L"Title");
  auto made = grid(1, 1);
  made->setTextString(0, 0, L"%<\\AcVar CTAB>%");
  const OdDbObjectId id =
      drawing.getBlockTable(OdDb::kForWrite)->add(std::move(block))->appendOdDbEntity(std::move(made))->objectId();
  EXPECT_EQ(open<OdDbTable>(id)->textString(0, 0), L"Model");
  // The block is not inserted into the layout in this test; its table still takes the name of the
  // layout whose fields are updated. Before that, it shows the name of the model tab.
  updateFieldsOfLayout(drawing, drawing.getPaperSpaceId(), kWhenPlotted);
  EXPECT_EQ(open<OdDbTable>(id)->textString(0, 0), L"Layout1");
}

// The formula sits in B3 of the first table. A3 is 2, A4 is 3.5 behind a colour code that has to
// be ignored, and A5 is a word.
TEST(Tables, WorkOutTheirFormulasAndSayWhatIsWrong) {
  OdDbDatabase drawing;
  auto made = grid(6, 3);
  made->setValue(2, 0, OdValue(2.0));
  made->setTextString(3, 0, L"{\\C1;3.5}");
  made->setTextString(4, 0, L"pieces");
  const OdDbObjectId first = addTable(drawing, std::move(made)), second = addTable(drawing, grid(3, 1));
  // A word is passed over by Sum and Count but is an error in an addition. A range may be given
  // from its end, and names of functions in small letters work. A sign binds more tightly than a
  // power, so -(2+1)^2/3 is 9/3 = 3. Powers are taken from left to right: 2^3^2 is 8^2 = 64, less
  // 2^-1 gives 63.5.
  const struct {
    const wchar_t *expression, *shown, *problem;
  } cases[] = {
      {L"A3*2+A4", L"7.5", L""},
      {L"Sum(A3:A5)", L"5.5", L""},
      {L"Count(A5:A3)", L"2", L""},
      {L"average(A3,A4,0.5)", L"2", L""},
      {L"-(A3+1)^2/3", L"3", L""},
      {L"2^3^2-2^-1", L"63.5", L""},
      {L"A5+1", L"####", L"Cell A5 does not contain a number."},
      {L"Sum(A1:A99)", L"####", L"The table has no cell A99."},
      {L"1/(A3-2)", L"####", L"Division by zero."},
      {L"B3", L"####", L"The cell B3 refers to itself."},
      {L"Total(A3)", L"####", L"Cannot find function \"Total\"."},
      {L"(A3", L"####", L"\")\" is missing."},
      {L"A3+", L"####", L"The formula is incomplete."},
      {L"Table(7).A1", L"####", L"The formula refers to a table that does not exist."},
  };
  for (const auto& [expression, shown, problem] : cases) {
    open<OdDbTable>(first, OdDb::kForWrite)->setField(2, 1, formula(expression));
    auto table = open<OdDbTable>(first);
    EXPECT_EQ(table->textString(2, 1), shown) << utf8(expression);
    // Every failure shows the same mark in the cell, so the reason can be told only from the
    // content. It must be empty again once a formula works, as the cell is reused from case to
    // case.
    EXPECT_EQ(table->contents(2, 1).front().problem, problem) << utf8(expression);
  }
  // Another table follows, also through a formula here that needs a later one.
  open<OdDbTable>(first, OdDb::kForWrite)->setField(2, 1, formula(L"C4+1"));
  // C4 becomes 2*10 = 20, so B3 is 21 and the cell in the other table 42. B3 was given its formula
  // before C4 had a value and has to follow.
  open<OdDbTable>(first, OdDb::kForWrite)->setField(3, 2, formula(L"A3*10"));
  // Doubled percent signs come out as single ones; only %d is replaced, by the number of the first
  // table's id. fromNumbers() reads that number as an object of this drawing, and withNumbers()
  // must write the same code again.
  const OdString other = formatText(L"%%<\\AcExpr (Table(%%<\\_ObjId %d>%%).B3*2)>%%", first.asOldId());
  open<OdDbTable>(second, OdDb::kForWrite)->setField(2, 0, FieldText::fromNumbers(other, &drawing));
  EXPECT_EQ(open<OdDbTable>(second)->textString(2, 0), L"42");
  EXPECT_EQ(open<OdDbTable>(second)->contents(2, 0).front().field.withNumbers(), other);
  open<OdDbTable>(first, OdDb::kForWrite)->setValue(2, 0, OdValue(5.0));
  // Carries out what the change of A3 has left to do in other tables. With A3 at 5, C4 is 50, B3
  // is 51 and the other table shows 102.
  followUpNow(&drawing);
  EXPECT_EQ(open<OdDbTable>(first)->textString(2, 1), L"51");
  EXPECT_EQ(open<OdDbTable>(second)->textString(2, 0), L"102");
}

// Areas in millimetres that show in square metres, and one that was typed over them.
TEST(Tables, SumsTakeWhatShows) {
  OdDbDatabase drawing;
  auto made = grid(4, 1);
  for (const int row : {0, 1}) {
    OdValue area(row ? 6e6 : 14.64e6);
    // The factor in the format turns 14640000 into 14.64 and 6000000 into 6, which add up to
    // 20.64. Adding the stored values would mix them with the 5.5 that is typed later, where 14.64
    // + 5.5 = 20.14 is expected.
    area.setFormat(L"%lu2%pr2%ct8[1e-06]%ps[, m2]");
    made->setValue(row, 0, area);
  }
  made->setField(3, 0, {L"%<\\AcExpr (Sum(A1:A3)) \\f \"%lu2%pr2%ct8[1]\">%", {}});
  const OdDbObjectId id = addTable(drawing, std::move(made));
  EXPECT_EQ(open<OdDbTable>(id)->textString(3, 0), L"20.64");
  open<OdDbTable>(id, OdDb::kForWrite)->setValue(1, 0, OdValue(5.5));
  EXPECT_EQ(open<OdDbTable>(id)->textString(3, 0), L"20.14");
  // The format of its own cell has the factor, too.
  open<OdDbTable>(id, OdDb::kForWrite)
      ->setDataFormat(3, 0, OdValue::kDouble, OdValue::kUnitless, L"%lu2%pr2%ct8[1e-06]");
  // The field has a factor of 1 of its own while the cell has 1e-06. The sum is already in square
  // metres, so the factor of the cell must not shrink it once more.
  open<OdDbTable>(id, OdDb::kForWrite)->setField(3, 0, {L"%<\\AcExpr (Sum(A1:A3)) \\f \"%ct8[1]\">%", {}});
  EXPECT_EQ(open<OdDbTable>(id)->textString(3, 0), L"20.14");
}

TEST(Tables, RunningTotalsMayBeLong) {
  OdDbDatabase drawing;
  constexpr int rows = 900;
  auto made = grid(rows, 1);
  made->setValue(0, 0, OdValue(1.0));
  // The zero-based number of a row is the one-based number of the row above it, so each cell adds
  // 1 to its upper neighbour and shows its own one-based row.
  for (int row = 1; row < rows; ++row) made->setField(row, 0, formula(formatText(L"A%d+1", row)));
  const auto table = open<OdDbTable>(addTable(drawing, std::move(made)), OdDb::kForWrite);
  EXPECT_EQ(table->textString(rows - 1, 0), L"900");
  // Works out a formula as if it stood in the last cell, which itself holds another one. A899 is
  // 899, and twice that is 1798.
  EXPECT_EQ(table->evaluate(rows - 1, 0, formula(L"A899*2")).text, L"1798");
}

// As linked lists hold them. What may be an amount and can't be added is told, other texts are passed over.
TEST(Tables, SumsTakeQuantitiesOfOneUnit) {
  const struct {
    const wchar_t *first, *second, *third, *sum;
  } cases[] = {{L"1,003.5 m²", L"4 m²", L"2.25m²", L"1009.75"},
               {L"100元", L"7.5 元", L"1", L"108.5"},
               {L"12㎡", L"3 m²", L"5 平方米", L"20"},
               {L"Hall 2", L"3 pcs", L"4 pcs", L"7"},
               {L"2026 Budget", L"1,200", L"7.5 €", L"1207.5"},
               {L"3 m", L"50 cm", L"", L"####"},
               {L"€5", L"5 $", L"", L"####"},
               {L"1.234,50 EUR", L"1", L"", L"####"},
               {L"12,5", L"1", L"", L"####"},
               {L"CHF 1'234.50", L"1", L"", L"####"},
               {L"1'000", L"5'6\"", L"", L"####"},
               {L"14.64 m² net", L"7.5 m² net", L"", L"22.14"},
               {L"2x4", L"DN 50", L"1", L"1"},
               {L"2 more rooms", L"1. floor", L"12.5.2026", L"0"}};
  for (const auto& one : cases) {
    OdDbDatabase drawing;
    auto made = grid(4, 1);
    int row = 0;
    for (const wchar_t* text : {one.first, one.second, one.third}) made->setTextString(row++, 0, text);
    // After the three texts the row is 3, so the formula stands in A4, just below the range that
    // it sums.
    made->setField(row, 0, {L"%<\\AcExpr (Sum(A1:A3))>%", {}});
    EXPECT_EQ(open<OdDbTable>(addTable(drawing, std::move(made)))->textString(row, 0), one.sum) << utf8(one.first);
  }
}

TEST(Tables, AdditionsTakeQuantitiesOfOneUnit) {
  OdDbDatabase drawing;
  auto made = grid(6, 1);
  made->setTextString(0, 0, L"2.5 m");
  made->setTextString(1, 0, L"1200 mm");
  int row = 2;
  for (const wchar_t* sum : {L"A1+A2", L"A1-Sum(A2:A2)", L"A1+A1+2", L"A1*12+A2"})
    made->setField(row++, 0, formula(sum));
  const auto table = open<OdDbTable>(addTable(drawing, std::move(made)));
  // Metres and millimetres can't be added, not even when one of them comes out of Sum. A plain 2
  // takes on the unit: 2.5 + 2.5 + 2 = 7. A product has no unit any more, which allows 2.5*12 +
  // 1200 = 1230.
  const OdString results[] = {L"####", L"####", L"7", L"1230"};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(table->textString(i + 2, 0), results[i]);
}

// Rows and columns come and go: formulas go on meaning the same cells, also those of another table.
TEST(Tables, FormulasFollowTheirCells) {
  // The inserted row comes before row 3: A3 becomes A4, B2 stays, and a range around that place
  // grows. Without column B, C moves to its place, and a name that meant B alone turns into #REF.
  // A range given from its end is written anew from its top left corner; a name that doesn't
  // change keeps its small letter, and the format behind the brackets stays as it is.
  const struct {
    const wchar_t *expression, *rowAbove, *columnGone;
  } cases[] = {
      {L"A3*B2+b1", L"A4*B2+b1", L"A3*#REF+#REF"},
      {L"Sum(A2:C4)", L"Sum(A2:C5)", L"Sum(A2:B4)"},
      {L"Sum(C4:A3,2)", L"Sum(A4:C5,2)", L"Sum(A3:B4,2)"},
      {L"Sum(B1:B9) \\f \"%lu2%pr3\"", L"Sum(B1:B10) \\f \"%lu2%pr3\"", L"Sum(#REF) \\f \"%lu2%pr3\""},
  };
  for (const auto& [expression, rowAbove, columnGone] : cases) {
    // Makes a new table for each change, so that the inserted row does not show in the result for
    // the deleted column. The formula starts in D1; row and column tell where it is after the
    // change.
    const auto codeAfter = [&](const std::function<void(OdDbTable&)>& change, int row, int column) {
      auto table = grid(6, 4);
      table->setField(0, 3, {L"{\\C1;%<\\AcExpr (" + OdString(expression) + L")>%}", {}});
      change(*table);
      return table->contents(row, column).front().field.code;
    };
    const auto whole = [](const wchar_t* text) { return L"{\\C1;%<\\AcExpr (" + OdString(text) + L")>%}"; };
    EXPECT_EQ(codeAfter([](OdDbTable& table) { table.insertRows(2, 1, 2); }, 0, 3), whole(rowAbove));
    // The formula has moved as well: with column B gone, D1 is now C1.
    EXPECT_EQ(codeAfter([](OdDbTable& table) { table.deleteColumns(1, 1); }, 0, 2), whole(columnGone));
  }

  OdDbDatabase drawing;
  const OdDbObjectId first = addTable(drawing, grid(4, 2)), second = addTable(drawing, grid(3, 1));
  // One pattern serves for the code before and after the change. The last A1 has no table in front
  // of it and means the table of the formula itself, so the rows that are inserted elsewhere don't
  // concern it.
  const OdString before = L"%%<\\AcExpr (Table(%%<\\_ObjId %d>%%).%s+Table(%%<\\_ObjId %d>%%).Evaluate(Sum(%s))*A1)>%%";
  const auto code = [&](const wchar_t* one, const wchar_t* range) {
    return formatText(before, first.asOldId(), one, first.asOldId(), range);
  };
  open<OdDbTable>(second, OdDb::kForWrite)->setField(2, 0, FieldText::fromNumbers(code(L"B3", L"A1:A4"), &drawing));
  // Two rows before row 2 of the first table: B3 becomes B5 there, and the range A1:A4, which
  // surrounds the place, reaches to A6. The formula in the second table has to be rewritten though
  // that table was not touched.
  open<OdDbTable>(first, OdDb::kForWrite)->insertRows(1, 2, 0);
  EXPECT_EQ(open<OdDbTable>(second)->contents(2, 0).front().field.withNumbers(), code(L"B5", L"A1:A6"));
}

TEST(Tables, ATitleStaysWhenAColumnComesBeforeIt) {
  auto table = grid(2, 3);
  table->mergeCells(0, 0, 0, 2);
  table->setTextString(0, 0, L"Costs");
  // The text of merged cells belongs to their first column. The title has to take in the new
  // column, or (0, 0) would be an empty cell in front of it.
  table->insertColumns(0, 1, 0);
  EXPECT_EQ(table->textString(0, 0), L"Costs");
}

// New rows are locked as the last one is: none is added that would stay empty.
TEST(Tables, CopiedTextsLeaveLockedCellsAlone) {
  // Three rows of texts go into a table of three rows, starting at the second, so a fourth row is
  // needed. It is added with "ef" if it can be filled, and with only "f" if the first column is
  // locked. With the last row locked a new one would be locked throughout, so none comes. If
  // nothing at all can be written, the result is RTCAN.
  const struct {
    CellRange locked;
    HostStatus status;
    const wchar_t* shown;
  } cases[] = {{{}, RTNORM, L"--/ab/cd/ef"},
               {{0, 0, 2, 1}, RTCAN, L"--/--/--"},
               {{0, 0, 2, 0}, RTNORM, L"--/-b/-d/-f"},
               {{2, 0, 2, 1}, RTNORM, L"--/ab/--"}};
  for (const auto& [locked, status, shown] : cases) {
    OdDbDatabase drawing;
    auto made = grid(3, 2);
    for (int cell = 0; cell < 6; ++cell)
      if (locked.has(cell / 2, cell % 2)) made->setCellState(cell / 2, cell % 2, OdDbTable::kContentLocked);
    const OdDbObjectId id = addTable(drawing, std::move(made));
    EXPECT_EQ(fillCells(id, 1, 0, {{L"a", L"b"}, {L"c", L"d"}, {L"e", L"f"}}), status) << utf8(shown);
    const auto table = open<OdDbTable>(id);
    OdString texts;
    for (int row = 0; row < table->numRows(); ++row) {
      if (row) texts += L"/";
      for (int column = 0; column < 2; ++column) {
        const OdString text = table->textString(row, column);
        texts += text.empty() ? OdString(L"-") : text;
      }
    }
    EXPECT_EQ(texts, shown);
  }
}

TEST(Tables, CopiedNumbersMeanWhatTheirCellsWouldShow) {
  OdDbDatabase drawing;
  auto made = grid(2, 1);
  // This format has a decimal comma and points between thousands. Copied texts are read by the
  // same rule, which makes 1000.5 of "1.000,5".
  for (int row : {0, 1}) made->setDataFormat(row, 0, OdValue::kDouble, OdValue::kUnitless, L"%lu2%pr3%ds44%th46");
  const OdDbObjectId id = addTable(drawing, std::move(made));
  ASSERT_EQ(fillCells(id, 0, 0, {{L"7,125"}, {L"1.000,5"}}), RTNORM);
  EXPECT_EQ(open<OdDbTable>(id)->value(0, 0).real(), 7.125);
  EXPECT_EQ(open<OdDbTable>(id)->value(1, 0).real(), 1000.5);
}

TEST(Tables, CopiedCellsKeepTheirValuesAndFormulas) {
  OdDbDatabase drawing;
  auto made = grid(3, 2);
  made->setDataFormat(0, 0, OdValue::kDouble, OdValue::kUnitless, L"%lu2%pr1%ds44%th46");
  made->setValue(0, 0, OdValue(7.125));
  made->setField(1, 0, formula(L"A1*2"));
  const OdDbObjectId id = addTable(drawing, std::move(made));
  // What the copied cells show, with one decimal for 7.125. The same texts are passed to
  // fillCells(), which then takes the remembered cells instead of reading the rounded 7.1 back.
  const CellTexts texts{{L"7,1"}, {L"14.25"}};
  for (const bool isCut : {true, false}) {
    rememberCopiedCells(*open<OdDbTable>(id), {0, 0, 1, 0}, texts, isCut);
    ASSERT_EQ(fillCells(id, 0, 1, texts), RTNORM);
    EXPECT_EQ(open<OdDbTable>(id)->value(0, 1).real(), 7.125);
    for (int row : {0, 1}) EXPECT_EQ(open<OdDbTable>(id)->format(row, 1).alignment % 3, 0);  // right, as if typed
    // Cut cells have moved, so their formula goes on meaning A1. Copied ones shift with their new
    // place, one column to the right: A1 becomes B1.
    EXPECT_EQ(open<OdDbTable>(id)->contents(1, 1).front().field.code, formula(isCut ? L"A1*2" : L"B1*2").code);
  }
  ASSERT_EQ(fillCells(id, 2, 1, {{L"7,1"}}), RTNORM);  // typed elsewhere
  EXPECT_NE(open<OdDbTable>(id)->value(2, 1).real(), 7.125);
}

// On a table that stands upright: its width leads up, its rows lead to the right.
TEST(Tables, GripsSizeColumnsAndRows) {
  OdDbDatabase drawing;
  auto made = grid(2, 3);
  made->setRotation(OdaPI / 2);
  const OdDbObjectId id = addTable(drawing, std::move(made));
  auto table = open<OdDbTable>(id, OdDb::kForWrite);
  OdGePoint3dArray grips;
  ASSERT_EQ(table->getGripPoints(grips), eOk);
  ASSERT_EQ(grips.size(), 6u);
  // Three columns of 40 and two rows of 10 put the far corner at (20, 120). Grip 4 is on the
  // border between the first two columns, 40 up.
  EXPECT_TRUE(grips[3].isEqualTo({20, 120, 0}));
  EXPECT_TRUE(grips[4].isEqualTo({0, 40, 0}));
  OdArray<int> column, corner;
  column.append(4);
  corner.append(3);
  // Only the 10 along the width counts; the 7 across it is ignored. The first column grows to 50
  // and the second shrinks to 30, so the table stays 120 wide.
  table->moveGripPointsAt(column, {7, 10, 0});  // the next column gives way
  EXPECT_NEAR(table->columnWidth(0), 50, 1e-9);
  EXPECT_NEAR(table->columnWidth(1), 30, 1e-9);
  // Moving the corner by the whole size of the table doubles it. Columns and rows grow in
  // proportion: 50 becomes 100, and 10 becomes 20.
  table->moveGripPointsAt(corner, {20, 120, 0});
  EXPECT_NEAR(table->columnWidth(0), 100, 1e-9);
  EXPECT_NEAR(table->rowHeight(1), 20, 1e-9);
}

TEST(Tables, ShowNoBlockThatTheyLieIn) {
  OdDbDatabase drawing;
  auto record = std::make_unique<OdDbBlockTableRecord>();
  record->setName(L"Plan");
  auto block = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(record));
  const OdDbObjectId plan = block->objectId(), table = block->appendOdDbEntity(grid(1, 1))->objectId();
  block.close();
  TableContent content;
  content.type = TableContent::kBlock;
  content.block = plan;
  open<OdDbTable>(table, OdDb::kForWrite)->setContents(0, 0, {content});
  // A reference for this cell would make the block contain itself without end, so none may have
  // been created.
  EXPECT_TRUE(open<OdDbBlockTableRecord>(plan)->getBlockReferenceIds().isEmpty());
}

// Everything that cells say comes back, from a file of ours and through the forms that other programs know.
TEST(Tables, AreStoredWhole) {
  const std::string folder = std::filesystem::temp_directory_path();
  OdDbDatabase drawing;
  OdDbObjectId block;
  {
    auto record = std::make_unique<OdDbBlockTableRecord>();
    record->setName(L"Bolt");
    auto stored = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(record));
    stored->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(4, 2, 0)));
    block = stored->objectId();
  }
  {
    auto style = open<OdDbTableStyle>(drawing.tablestyle(), OdDb::kForWrite);
    CellFormat total = style->format(OdDbTableStyle::kData);
    total.background = OdCmEntityColor(10, 20, 30);
    style->setCellStyle({L"Total", TableCellStyle::kData, total});
    auto start = grid(3, 2);
    start->setTextString(0, 0, L"Parts");
    start->setField(2, 1, formula(L"1+1"));
    style->setStartingTable(start.get());
  }
  auto made = grid(6, 3);
  made->mergeCells(0, 0, 0, 2);
  made->mergeCells(4, 1, 5, 2);
  made->setDataFormat(2, 0, OdValue::kDouble, OdValue::kCurrency, L"%lu2%pr2%ps[$,]");
  made->setValue(2, 0, OdValue(12.5));
  made->setField(2, 1, formula(L"A3*2"));
  made->setTextString(3, 0, OdString(600, L'x'));
  // A column of -1 means the row as a whole; the next line gives the same style to a single cell.
  made->setCellStyle(5, -1, L"Total");
  made->setCellStyle(3, 1, L"Total");
  made->setCellState(3, 2, OdDbTable::kContentLocked | OdDbTable::kFormatLocked);
  GridLine thick;
  // The flags say which properties the line sets itself, so each value assigned below needs its
  // flag here.
  thick.own = GridLine::kWeight | GridLine::kStyle | GridLine::kColor;
  thick.isDouble = true;
  thick.lineWeight = 50;
  thick.color = OdCmEntityColor::fromIndex(1);
  made->setGridLine(2, 1, kBottomEdge, thick);
  TableContent shown, note;
  shown.type = TableContent::kBlock;
  shown.block = block;
  shown.scale = 2;
  shown.fitsCell = false;
  note.value = OdValue(OdString(L"a bolt"));
  CellFormat large;
  large.own = CellFormat::kTextHeight;
  large.textHeight = 7;
  note.own = std::make_shared<const CellFormat>(large);
  // Two contents in one cell, a block and a text, the second with a height of its own. Their order
  // must survive as well.
  made->setContents(4, 0, {shown, note});
  made->setDataLink({3, 0, 3, 1}, block);  // any object will do here
  const OdDbObjectId id = addTable(drawing, std::move(made));

  // Puts all that is compared into one text, so that a failed check shows where the tables differ.
  // Blocks and links go in by name, as their ids need not be the same in another drawing, and
  // measures are rounded to six digits.
  const auto describe = [](const OdDbTable& table) {
    std::string all;
    for (int row = 0; row < table.numRows(); ++row) {
      all += utf8(formatText(L"\nrow %.6g %s", table.rowHeight(row), table.cellStyle(row, -1)));
      for (int column = 0; column < table.numColumns(); ++column) {
        const CellRange merged = table.mergedRange(row, column), linked = table.getDataLinkRange(row, column);
        const CellFormat look = table.format(row, column);
        all += utf8(formatText(L"\n%d,%d to %d,%d link %d,%d state %d %s|%s %d %d %s", merged.top, merged.left,
                               merged.bottom, merged.right, linked.top, linked.right, table.cellState(row, column),
                               table.cellStyle(row, column), look.format, look.dataType, look.background.color(),
                               nameOfObject(table.getDataLink(row, column))));
        for (CellEdge edge : {kTopEdge, kLeftEdge, kBottomEdge, kRightEdge}) {
          const GridLine line = table.gridLine(row, column, edge);
          all += utf8(formatText(L" %d/%d/%d", line.lineWeight, line.isDouble, line.color.colorIndex()));
        }
        int k = 0;
        for (const TableContent& content : table.contents(row, column)) {
          // The index counts the contents of the cell, so that the height of 7 is looked up for
          // the second one.
          all += utf8(formatText(L"\n  %d %s %s %s %.6g %d %d %.6g", content.type, content.shown, content.field.code,
                                 nameOfObject(content.block), content.scale, content.fitsCell, content.value.unitType(),
                                 table.format(row, column, k++).textHeight));
        }
      }
    }
    return all;
  };
  const std::string expected = describe(*open<OdDbTable>(id));
  ASSERT_EQ(savePacked(drawing, fromUtf8(folder + "/a")), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder + "/a.dwg"), false, OdDb::kDefaultVersion), eOk);
  ASSERT_EQ(drawing.dxfOut(fromUtf8(folder + "/a.dxf"), 16, OdDb::k2018), eOk);
  // The same description must come from all three forms. Each is read into a drawing of its own
  // that starts empty, so nothing can be left over from the one before.
  for (const std::string name : {"/a.dwg", "/a", "/a.dxf"}) {
    OdDbDatabase read(false);
    ASSERT_EQ(readDrawingFile(read, fromUtf8(folder + name)), eOk);
    for (OdDbObjectId found : open<OdDbBlockTableRecord>(read.currentSpaceId())->newIterator()) {
      EXPECT_EQ(describe(*open<OdDbTable>(found)), expected) << name;
    }
    // The starting table lies in the table style and not in the space, so the loop above does not
    // reach it.
    auto start = open<OdDbTableStyle>(read.tablestyle())->startingTable();
    ASSERT_TRUE(start) << name;
    EXPECT_EQ(start->textString(0, 0), L"Parts");
    EXPECT_EQ(start->contents(2, 1).front().field.code, formula(L"1+1").code);
  }
}
