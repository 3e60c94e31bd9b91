// Recognises what the text of a table cell means: a number in any linear unit, an angle, a point, an amount of money, a
// percentage or a date. Leading and trailing blanks are ignored.
#pragma once
#include "core/date.h"
#include "core/text.h"
#include "geometry/point.h"

// Notation of a number.
enum class NumberKind { kDecimal = 1, kFractional, kScientific, kArchitectural, kEngineering };

bool isIntegerText(const OdString& text);  // "+ 12"
bool isDecimalText(const OdString& text);  // "-.25"
bool isRealNumberText(const OdString& text, NumberKind& kind);
// Removes commas, or other separators, between groups of three digits: from "1,234.50 €", but not from "2,5".
OdString withoutThousands(OdString text, const OdString& sign = L",");
// Undoes a number format (core/value_format.h): "1.234,5 kg" becomes 1234.5.
OdString plainNumber(const OdString& text, const OdString& format);
double textToReal(const OdString& text);  // 0 if the text is no number
int textToInteger(const OdString& text);  // its integer part; 0 on overflow

bool isPointText(const OdString& text);  // two or three comma-separated numbers in the same notation
bool textToPoint(const OdString& text, OdGePoint3d& point);
bool parseAngleText(const OdString& text, double& radians);  // in any angular unit; ignores ANGBASE and ANGDIR

struct AmountText {
  OdString symbol;  // "$", "EUR" or "%"
  double value = 0;
  bool symbolFollows = false, isWhole = false;
};
bool parseCurrencyText(const OdString& text, AmountText& amount);
bool parsePercentText(const OdString& text, AmountText& amount);
// A number, optionally with a currency, a unit or "%": 3.5 m².
bool parseQuantityText(const OdString& text, AmountText& amount);
bool parseQuantityWithRemark(const OdString& text, AmountText& amount);  // "3.5 m² net": the symbol is "m² net"
bool isUnitText(const OdString& text);           // "%", a currency, or a unit of length, area or volume: m, m²
bool isForeignAmountText(const OdString& text);  // only digits, separators and a unit, but no date: 1.234,50 €

// Dates have a year of four digits, first or last. `form` is the order of the date and the precision of the time: 1
// year first, 2 month first, 3 day first; 4 hours and minutes, 5 with seconds; 6 to 8 dates with hours and minutes, 9
// to 11 with seconds.
bool isDateTimeText(const OdString& text, int& form);
// Format pattern that reproduces the text: "yyyy-MM-dd" for 2010-05-03.
OdString dateTimePattern(const OdString& text);
OdString normalizeDateTimeText(const OdString& text);        // "2010/5/3 12:30:00"; other texts are not changed
bool textToTimeStamp(const OdString& text, OdDbDate& date);  // a time without a date is today's
// The numbers are month and day of the current year, or a year and a month.
bool dateFromTwoNumbers(int first, int second, OdDbDate& date);
