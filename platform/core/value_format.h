// Formats the values of table cells, fields and attributes. A format is a text of codes:
//
//   ValueFormat(L"%lu2%pr2%ps[,%]").text(12.5)          "12.50%"
//   ValueFormat(L"%lu6%th44").text(point)               in the drawing's units, "1,200.0, 5.0, 0.0"
//   ValueFormat(L"%au5").angleText(OdaPI / 2)           "90"
//   ValueFormat(L"yyyy-MM-dd").dateText(OdDbDate::now())
//
//   %lu1 … 5 linear units, 6 those of the drawing     %au0 … 4 angular units, 5 those of the drawing
//   %pr2 decimals   %zs8 suppress zeros, as DIMZIN      %ct8[0.001] factor   %ps[prefix,suffix]
//   %ds44 decimal separator   %th44 thousands separator   %ls44 list separator (each a character code or [text])
//   %pt3 coordinates shown: 1 X, 2 Y, 4 Z               %nn1 negative values in brackets
//   %tc1 upper case, 2 lower case, 3 first letter, 4 title case
//
// Instead of codes, a format may be a number such as "0.00", or a date pattern.
#pragma once
#include "core/date.h"
#include "core/text.h"
#include "geometry/point.h"

struct ValueFormat {
  ValueFormat() = default;
  explicit ValueFormat(std::wstring_view format);
  OdString format() const;  // the codes again, without those for default values

  OdString text(double value) const;
  OdString text(int64_t value) const;
  OdString text(const OdGePoint3d& value) const;
  OdString angleText(double radians) const;
  OdString dateText(OdDbDate date) const;
  bool isInFeet() const;  // feet and inches

  int linearUnits = 0, angleUnits = -1, precision = -1;  // 0 and -1: not specified
  static constexpr int kNoZerosBehind = 8;               // bit of `zeros`
  int zeros = 0, coordinates = 7, letterCase = 0;
  double factor = 1;
  OdString prefix, suffix, decimalSign, thousandsSign, listSign;  // decoded; empty if not specified
  bool negativeInBrackets = false;
  OdString datePattern;  // the whole format if it contains no codes

 private:
  int shownLinearUnits() const;
  OdString distance(double value) const;
  OdString withSigns(OdString text, bool grouped) const;
};

// Codes: d dd ddd dddd M MM MMM MMMM yy yyyy h hh H HH m mm s ss tt, and 'text'. %x is a date, %X a time, %c both; %#x
// and %#c are the long forms.
OdString dateToText(OdDbDate date, std::wstring_view pattern);
