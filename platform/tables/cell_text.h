// What a text in a table cell may mean: a number in any of the linear units, an angle, a point, an amount of money, a
// percentage, a date. Blanks around it don't matter.
#pragma once
#include "core/date.h"
#include "core/text.h"
#include "geometry/point.h"

// How a number is written.
enum class NumberKind { kDecimal = 1, kFractional, kScientific, kArchitectural, kEngineering };

bool isIntegerText(const OdString& text);  // "+ 12"
bool isDecimalText(const OdString& text);  // "-.25"
bool isRealNumberText(const OdString& text, NumberKind& kind);
// Commas, or other signs, between groups of three digits go: "1,234.50 €" without them, but "2,5" as it is.
OdString withoutThousands(OdString text, const OdString& sign = L",");
double textToReal(const OdString& text);  // 0 for anything that isn't one
int textToWhole(const OdString& text);    // its whole part; 0 when that is too large

bool isPointText(const OdString& text);  // two or three numbers of one kind with commas between them
bool textToPoint(const OdString& text, OdGePoint3d& point);
bool parseAngleText(const OdString& text, double& radians);  // in any unit; as typed, ANGBASE and ANGDIR don't count

struct AmountText {
  OdString symbol;  // "$", "EUR" or "%"
  double value = 0;
  bool symbolFollows = false, isWhole = false;
};
bool parseCurrencyText(const OdString& text, AmountText& amount);
bool parsePercentText(const OdString& text, AmountText& amount);
bool parseQuantityText(const OdString& text, AmountText& amount);  // a number, also with a currency or one word: 3.5 m²
bool isUnitText(const OdString& text);                 // a currency, or a measure of length, area or volume: m, m2, m²
bool isForeignAmountText(const OdString& text);        // digits, signs and a unit at most, but no date: 1.234,50 €

// Dates have a year of four digits, first or last. The order of the numbers and what there is of a time, as a number:
// 1 year first, 2 month first, 3 day first; 4 hours and minutes, 5 with seconds; 6 to 8 dates with hours and minutes,
// 9 to 11 with seconds.
bool isDateTimeText(const OdString& text, int& form);
OdString dateTimePattern(const OdString& text);              // "yyyy-MM-dd" of 2010-05-03: it shows so again
OdString normalizeDateTimeText(const OdString& text);        // "2010/5/3 12:30:00"; any other text as it is
bool textToTimeStamp(const OdString& text, OdDbDate& date);  // a time alone is today's
// Month and day of this year, or a year and a month.
bool dateFromTwoNumbers(int first, int second, OdDbDate& date);
