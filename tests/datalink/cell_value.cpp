#include "datalink/cell_value.h"

#include "database/database.h"
#include "editor/document.h"
#include "graphics/text_layout.h"

namespace {

// What cells without a type make of a text, and how it shows then.
TEST(CellValue, TextsGiveCellsTheirType) {
  kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test");
  const struct {
    const wchar_t* text;
    OdValue::DataType type;
    OdValue::UnitType unit;
    const wchar_t *format, *shown;
  } cases[] = {
      {L"42", OdValue::kGeneral, OdValue::kUnitless, L"", L"42"},
      {L"3000000000", OdValue::kDouble, OdValue::kUnitless, L"%lu2%pr0", L"3000000000"},
      {L"12345678901234567890", OdValue::kGeneral, OdValue::kUnitless, L"", L"12345678901234567890"},
      {L"3.5", OdValue::kDouble, OdValue::kUnitless, L"%lu2%pr8%zs8", L"3.5"},
      {L"0.00004", OdValue::kDouble, OdValue::kUnitless, L"%lu2%pr8%zs8", L"0.00004"},
      {L"0.0000000004", OdValue::kGeneral, OdValue::kUnitless, L"", L"0.0000000004"},
      {L"12.50", OdValue::kGeneral, OdValue::kUnitless, L"", L"12.50"},
      {L"+3.50", OdValue::kGeneral, OdValue::kUnitless, L"", L"+3.50"},
      {L"1/50", OdValue::kGeneral, OdValue::kUnitless, L"", L"1/50"},
      {L"3/5", OdValue::kGeneral, OdValue::kUnitless, L"", L"3/5"},
      {L"2/4", OdValue::kGeneral, OdValue::kUnitless, L"", L"2/4"},
      {L"5,3,2010", OdValue::kGeneral, OdValue::kUnitless, L"", L"5,3,2010"},
      {L"1.0000, 2.0000, 3.0000", OdValue::k3dPoint, OdValue::kUnitless, L"%lu6%th44", L"1.0000, 2.0000, 3.0000"},
      {L"1,234.56", OdValue::kGeneral, OdValue::kUnitless, L"", L"1,234.56"},
      {L"1:50", OdValue::kGeneral, OdValue::kUnitless, L"", L"1:50"},
      {L"10g", OdValue::kGeneral, OdValue::kUnitless, L"", L"10g"},
      {L"5/3/2010", OdValue::kDate, OdValue::kUnitless, L"%x", L"5/3/2010"},
      {L"2010-5-13", OdValue::kDate, OdValue::kUnitless, L"yyyy-M-d", L"2010-5-13"},
      {L"25/12/2010", OdValue::kDate, OdValue::kUnitless, L"dd/MM/yyyy", L"25/12/2010"},
      {L"2010-12-05 09:30", OdValue::kDate, OdValue::kUnitless, L"yyyy-MM-dd HH:mm", L"2010-12-05 09:30"},
      {L"15%", OdValue::kLong, OdValue::kUnitless, L"%ps[,%]%th44", L"15%"},
      {L"12.5%", OdValue::kDouble, OdValue::kPercentage, L"%lu2%pr2%ps[,%]", L"12.50%"},
      {L"0.125%", OdValue::kDouble, OdValue::kPercentage, L"%lu2%pr3%ps[,%]", L"0.125%"},
      {L"$12.25", OdValue::kDouble, OdValue::kCurrency, L"%lu2%pr2%ps[$,]", L"$12.25"},
      {L"-$5", OdValue::kLong, OdValue::kUnitless, L"%ps[$,]%th44", L"$-5"},
      {L"hello", OdValue::kGeneral, OdValue::kUnitless, L"", L"hello"}};
  for (const auto& one : cases) {
    OdDbTable table;
    table.setGrid({9}, {60});
    ASSERT_TRUE(setCellValueFromText(table, 0, 0, one.text));
    const CellFormat look = table.format(0, 0);
    EXPECT_EQ(look.dataType, one.type) << utf8(one.text);
    EXPECT_EQ(look.unitType, one.unit) << utf8(one.text);
    EXPECT_EQ(look.format, one.format);
    EXPECT_EQ(plainText(table.textString(0, 0)), one.shown);
    if (look.format != L"%lu2%pr8%zs8") continue;
    ASSERT_TRUE(setCellValueFromText(table, 0, 0, L"12.50"));
    EXPECT_EQ(plainText(table.textString(0, 0)), L"12.50");
  }
}

TEST(CellValue, TextsFitTheTypeOfTheirCell) {
  const struct {
    const wchar_t* text;
    OdValue::DataType type;
    OdValue::UnitType unit;
    const wchar_t* result;  // null: refused
    const wchar_t* format = L"";
  } cases[] = {{L"5-3-2010", OdValue::kDate, OdValue::kUnitless, L"2010/5/3"},
               {L"2010-13-1", OdValue::kDate, OdValue::kUnitless, nullptr},
               {L"+ 12", OdValue::kDouble, OdValue::kUnitless, L"12"},
               {L"%45", OdValue::kDouble, OdValue::kPercentage, L"45"},
               {L"%", OdValue::kDouble, OdValue::kPercentage, nullptr},
               {L"anything", OdValue::kDouble, OdValue::kArea, L"anything"},
               // As the cell shows its own.
               {L"2,5", OdValue::kDouble, OdValue::kUnitless, L"2.5", L"%ds44"},
               {L"1.234.567,5 kg", OdValue::kDouble, OdValue::kUnitless, L"1234567.5", L"%ds44%ps[, kg]%th46"},
               {L"1,234", OdValue::kLong, OdValue::kUnitless, L"1234", L"%th44"},
               {L"2,5", OdValue::kDouble, OdValue::kUnitless, nullptr, L"%th44"}};
  for (const auto& one : cases) {
    OdString result;
    CellFormat look;
    look.dataType = one.type;
    look.unitType = one.unit;
    look.format = one.format;
    const CellAnswer answer = checkCellValueForType(one.text, look, result);  // a window is cancelled
    EXPECT_EQ(answer, one.result ? CellAnswer::kFits : CellAnswer::kCancel) << utf8(one.text);
    if (one.result) {
      EXPECT_EQ(result, one.result);
    }
  }
}

}  // namespace
