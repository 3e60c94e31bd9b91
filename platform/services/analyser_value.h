// Values of the expression analyser, and its operators. A failed operation returns an error value with a message.
#pragma once
#include "core/text.h"
#include "geometry/point.h"

struct AnalyserValue {
  enum Kind {
    kNumber = 0,
    kPoint = 2,       // also vectors
    kPoint2d = 3,     // x, y
    kFeetInches = 4,  // feet, inches
    kDegrees = 5,     // degrees, minutes, seconds
    kGrads = 6,
    kRadians = 7
  };
  Kind kind = kNumber;
  double r[3] = {};           // depends on the kind
  bool isFeetInches = false;  // computed from a length in feet and inches, for formatting the result
  bool isError = false;
  OdString text;  // message of an error value

  AnalyserValue() = default;
  AnalyserValue(double number) : r{number} {}
  AnalyserValue(const OdGePoint3d& point) : kind(kPoint), r{point.x, point.y, point.z} {}
  AnalyserValue(Kind kind, double a, double b = 0, double c = 0) : kind(kind), r{a, b, c} {}
  static AnalyserValue makeError(const OdString& message);

  bool isPoint() const { return kind == kPoint || kind == kPoint2d; }
  double toReal() const;        // inches, degrees; 0 for a point
  OdGePoint3d toPoint() const;  // the origin for anything else
  bool equals(const AnalyserValue& other) const;

  AnalyserValue add(const AnalyserValue& other) const { return plus(other, 1); }
  AnalyserValue subtract(const AnalyserValue& other) const { return plus(other, -1); }
  AnalyserValue multiply(const AnalyserValue& other) const;  // a number; the dot product of two points
  AnalyserValue divide(const AnalyserValue& other) const;
  AnalyserValue power(const AnalyserValue& other) const;  // the exponent is truncated to an integer
  AnalyserValue componentProduct(const AnalyserValue& other) const;
  AnalyserValue negate() const;

 private:
  AnalyserValue plus(const AnalyserValue& other, int sign) const;
  AnalyserValue with(const AnalyserValue& other, AnalyserValue result) const;
  AnalyserValue inUnitsWith(const AnalyserValue& other, double number) const;
  bool isPlain() const { return kind == kNumber || kind == kGrads || kind == kRadians; }
  double sumOfCoordinates() const { return r[0] + r[1] + r[2]; }
};
