/*
 * Checks how texts typed into cells are read as numbers, points, angles, amounts and dates.
 * Rejected inputs stand beside accepted ones, as a text that only resembles a value must be left
 * as it is.
 */
#include "tables/cell_text.h"

#include "core/calendar.h"
#include "core/wintypes.h"

namespace {

TEST(CellText, NumbersInAnyUnit) {
  constexpr NumberKind none{};
  const struct {
    const wchar_t* text;
    // Feet count as 12 inches, so 1'-6" is 18. Where no kind fits, the value is 0.
    NumberKind kind;
    double value;
  } cases[] = {{L" + 12 ", NumberKind::kDecimal, 12},
               {L"-.25", NumberKind::kDecimal, -0.25},
               {L"1 1/2", NumberKind::kFractional, 1.5},
               {L"1.5E+01", NumberKind::kScientific, 15},
               {L"1'-6\"", NumberKind::kArchitectural, 18},
               {L"1'-6.5\"", NumberKind::kEngineering, 18.5},

               {L",5", none, 0},
               {L"bolt", none, 0},
               {L"", none, 0}};
  for (const auto& one : cases) {
    NumberKind kind{};
    EXPECT_EQ(isRealNumberText(one.text, kind), one.kind != none) << utf8(one.text);
    EXPECT_EQ(kind, one.kind) << utf8(one.text);
    EXPECT_DOUBLE_EQ(textToReal(one.text), one.value) << utf8(one.text);
  }
  EXPECT_EQ(textToInteger(L"-12.7"), -12);
  // Beyond the range of 32 bits the result is 0, not a cut number.
  EXPECT_EQ(textToInteger(L"3000000000"), 0);
}

TEST(CellText, PointsAnglesAndAmounts) {
  OdGePoint3d point;
  EXPECT_TRUE(textToPoint(L"3, 4 ,5", point));
  EXPECT_EQ(point.z, 5);
  // A point needs two or three numbers with none left out, and fractions are not taken.
  for (const wchar_t* text : {L"3", L"1,,2", L"1,2,3,4", L"1,1/2"}) EXPECT_FALSE(isPointText(text)) << utf8(text);

  double angle;
  EXPECT_TRUE(parseAngleText(L"90d30'", angle));
  EXPECT_NEAR(angle, 90.5 * OdaPI / 180, 1e-12);
  EXPECT_FALSE(parseAngleText(L"N", angle));

  AmountText amount;
  ASSERT_TRUE(parseCurrencyText(L"12.5 eur", amount));
  EXPECT_EQ(amount.symbol, L"EUR");
  EXPECT_TRUE(amount.value == 12.5 && amount.symbolFollows && !amount.isWhole);
  // An amount needs a symbol, and it may not stand between digits.
  for (const wchar_t* text : {L"12.5", L"3€50"}) EXPECT_FALSE(parseCurrencyText(text, amount)) << utf8(text);
  ASSERT_TRUE(parsePercentText(L"%12", amount));
  EXPECT_TRUE(amount.value == 12 && !amount.symbolFollows && amount.isWhole);
}

TEST(CellText, DatesInTheirOrders) {
  // In 29/2/2012 the 29 can't be a month, so the day comes first; 5-3-2010 is read with the month
  // first. Form 0 leaves the text unchanged, as for February 29 in 2013, which is no leap year.
  const struct {
    const wchar_t* text;
    int form;
    const wchar_t* normal;
  } cases[] = {{L"2012-2-29", 1, L"2012/2/29"},
               {L"2013-2-29", 0, L"2013-2-29"},
               {L"2/29/2012", 2, L"2012/2/29"},
               {L"29/2/2012", 3, L"2012/2/29"},
               {L"2010-4-31", 0, L"2010-4-31"},
               {L"9:05", 4, L"9:05:00"},
               {L"24:00", 0, L"24:00"},
               {L"2010/5/3 12:30", 6, L"2010/5/3 12:30:00"},
               {L"5-3-2010 12 : 30 : 15", 10, L"2010/5/3 12:30:15"},
               {L"10/5/3", 0, L"10/5/3"}};
  for (const auto& one : cases) {
    int form = 0;
    isDateTimeText(one.text, form);
    EXPECT_EQ(form, one.form) << utf8(one.text);
    EXPECT_EQ(normalizeDateTimeText(one.text), one.normal);
  }
  OdDbDate date;
  ASSERT_TRUE(textToTimeStamp(L"2010/5/3 12:30", date));
  EXPECT_EQ(date, calendarDate(2010, 5, 3, 12, 30));
  ASSERT_TRUE(dateFromTwoNumbers(5, 2015, date));
  // Month and year give the first day of that month.
  EXPECT_EQ(date, calendarDate(2015, 5, 1));
  EXPECT_FALSE(dateFromTwoNumbers(40, 40, date));
}

}  // namespace
