// Typed value of a cell, field or link with its unit and format: a number, text, date and so on.
//
//   OdValue width(12.5);
//   width.setFormat(L"%lu2%pr2");
//   width.format()                                  "12.50"
//   OdValue(L"7").convertTo(OdValue::kDouble)       true: it is a number now; false would leave it unchanged
//
// Formats are those of core/value_format.h. Percentages store the shown number: 12.5 for 12.5%.
#pragma once
#include "core/date.h"
#include "core/resbuf.h"
#include "database/id.h"

class OdValue {
 public:
  enum DataType : int {  // as in files
    kUnknown = 0,
    kLong = 1,
    kDouble = 2,
    kString = 4,
    kDate = 8,
    kPoint = 0x10,
    k3dPoint = 0x20,
    kObjectId = 0x40,
    kGeneral = 0x200  // for cells only: detected from what is typed
  };
  enum UnitType : int {
    kUnitless = 0,
    kDistance = 1,
    kAngle = 2,
    kArea = 4,
    kVolume = 8,
    kCurrency = 0x10,
    kPercentage = 0x20
  };

  OdValue() = default;
  explicit OdValue(int64_t value) : type_(kLong), value_(kLong, value) {}
  explicit OdValue(double value) : type_(kDouble), value_(kDouble, value) {}
  explicit OdValue(const OdString& value) : type_(kString), value_(kString, value) {}
  explicit OdValue(OdDbDate value) : type_(kDate), value_(kDate, value.days) {}
  explicit OdValue(const OdGePoint3d& value) : type_(k3dPoint), value_(k3dPoint, value) {}
  explicit OdValue(OdDbObjectId id) : type_(kObjectId), value_(kObjectId, ads_name{{id.asOldId(), 0}}) {}

  DataType dataType() const { return type_; }
  UnitType unitType() const { return unit_; }
  const OdString& getFormat() const { return format_; }
  void setFormat(const OdString& format) { format_ = format; }
  void setUnitType(UnitType unit) { unit_ = unit; }
  bool isValid() const { return type_ != kUnknown; }
  bool isEmpty() const { return !isValid() || (type_ == kString && value_.text().empty()); }
  bool isNumber() const { return type_ == kLong || type_ == kDouble; }

  int64_t integer() const { return value_.integer(int64_t(value_.real())); }
  double real() const { return value_.real(); }
  OdString text() const { return value_.text(); }  // empty for other types
  OdDbDate date() const { return {type_ == kDate ? value_.real() : 0}; }
  OdGePoint3d point() const { return value_.point(); }
  OdDbObjectId id() const;

  OdString format() const;    // the text that is shown
  OdString editText() const;  // as a user would type it, with full precision and the decimal sign of the format
  // Returns false and changes nothing if the value can't be converted. Texts are read in their format.
  bool convertTo(DataType type, UnitType unit = kUnitless);
  bool operator==(const OdValue&) const = default;

  // DXF groups of a value, from its flags to its end mark.
  void write(OdResBufList& groups, const OdString* shown = nullptr) const;
  static OdValue read(const OdResBufList& groups, size_t& at, OdString* shown = nullptr);

 private:
  DataType type_ = kUnknown;
  UnitType unit_ = kUnitless;
  OdResBuf value_;
  OdString format_;
};

// Parses a number in any unit that users may type. False for anything else.
bool numberFromCellText(const OdString& text, double& value);
