#include "services/analyser_value.h"

#include <algorithm>
#include <cmath>

#include "core/translation.h"

static constexpr Text sameTypeNeeded{26783, L"Error:\nThe operands of \"+\" and \"-\" must have the same type.\n"};
static constexpr Text wrongDivision{26784,
                                    L"Error:\nThe operator \"/\" must have real/real or vector/real operands.\n"};
static constexpr Text vectorsNeeded{26785, L"Error:\nThe operator \"&\" must have vector operands.\n"};
static constexpr Text wrongPower{26786, L"Error:\nThe power operator \"^\" needs real numbers as operands.\n"};

// The fraction of an inch remains.
static AnalyserValue feetAndInches(double inches) {
  const double feet = std::trunc(inches / 12);
  return {AnalyserValue::kFeetInches, feet, inches - 12 * feet};
}

AnalyserValue AnalyserValue::makeError(const OdString& message) {
  AnalyserValue error = 1.0;
  error.isError = true;
  error.text = message;
  return error;
}

double AnalyserValue::toReal() const {
  switch (kind) {
    case kNumber:
      return r[0];
    case kFeetInches:
      return r[0] * 12 + r[1];
    case kDegrees:
      return r[0] + r[1] / 60 + r[2] / 3600;
    case kGrads:
      return r[0] * 0.9;
    case kRadians:
      return r[0] * 180 / OdaPI;
    default:
      return 0;
  }
}

OdGePoint3d AnalyserValue::toPoint() const { return isPoint() ? OdGePoint3d(r[0], r[1], r[2]) : OdGePoint3d(); }

bool AnalyserValue::equals(const AnalyserValue& other) const {
  if (isPoint() || other.isPoint()) return kind == other.kind && std::ranges::equal(r, other.r);
  return kind != kDegrees && other.kind != kDegrees && toReal() == other.toReal();
}

AnalyserValue AnalyserValue::with(const AnalyserValue& other, AnalyserValue result) const {
  result.isFeetInches = isFeetInches || other.isFeetInches;
  return result;
}

// If one of the operands is in feet and inches, so is the result.
AnalyserValue AnalyserValue::inUnitsWith(const AnalyserValue& other, double number) const {
  const bool isLength = kind == kFeetInches || other.kind == kFeetInches;
  return with(other, isLength ? feetAndInches(number) : number);
}

AnalyserValue AnalyserValue::plus(const AnalyserValue& other, int sign) const {
  const auto sum = [&](int i) { return r[i] + sign * other.r[i]; };
  const auto wholeInches = [](const AnalyserValue& v) {
    return std::trunc(v.kind == kFeetInches ? v.toReal() : v.r[0]);
  };
  const bool isPlainPair = isPlain() && other.isPlain();
  if (isPlainPair) return with(other, toReal() + sign * other.toReal());
  if ((kind == kFeetInches || isPlain()) && (other.kind == kFeetInches || other.isPlain()))
    return with(other, feetAndInches(wholeInches(*this) + sign * wholeInches(other)));
  const bool isAngle = other.kind == kDegrees ? isPlain() : kind == kDegrees && other.kind == kNumber;
  if (isAngle) {
    const AnalyserValue& angle = kind == kDegrees ? *this : other;
    const int signOfAngle = kind == kDegrees ? 1 : sign;
    return with(other, {kDegrees, sum(0), signOfAngle * angle.r[1], signOfAngle * angle.r[2]});
  }
  if (kind != other.kind) return with(other, makeError(sameTypeNeeded));
  return with(other, {kind, sum(0), sum(1), sum(2)});
}

AnalyserValue AnalyserValue::multiply(const AnalyserValue& other) const {
  if (kind == kDegrees) return with(other, 0.0);
  double product = 0;
  if (isPoint() && kind == other.kind) {
    product = r[0] * other.r[0] + r[1] * other.r[1] + r[2] * other.r[2];
  } else if (isPoint() && other.isPlain()) {
    product = other.r[0] * sumOfCoordinates();
  } else if (!isPoint() && other.isPoint()) {
    product = r[0] * other.sumOfCoordinates();
  } else if (!isPoint() && other.isPlain()) {
    product = toReal() * other.toReal();
  }
  return inUnitsWith(other, product);
}

AnalyserValue AnalyserValue::divide(const AnalyserValue& other) const {
  if (kind == kDegrees) return with(other, 0.0);
  if (other.isPoint() || other.kind == kDegrees) return with(other, makeError(wrongDivision));
  if (!isPoint()) return inUnitsWith(other, toReal() / other.toReal());
  const bool isAllowed = kind == kPoint ? other.kind == kNumber : other.isPlain();
  return with(other, isAllowed ? sumOfCoordinates() / other.r[0] : makeError(wrongDivision));
}

AnalyserValue AnalyserValue::power(const AnalyserValue& other) const {
  if (isPoint() || kind == kDegrees) return with(other, makeError(wrongPower));
  const double exponent = std::trunc(other.kind == kGrads ? other.toReal() : other.r[0]);
  return inUnitsWith(other, other.isPlain() ? std::pow(toReal(), exponent) : 0);
}

AnalyserValue AnalyserValue::componentProduct(const AnalyserValue& other) const {
  if (kind != kPoint || other.kind != kPoint) return with(other, makeError(vectorsNeeded));
  return with(other, {kPoint, r[0] * other.r[0], r[1] * other.r[1], r[2] * other.r[2]});
}

AnalyserValue AnalyserValue::negate() const {
  AnalyserValue negative = *this;
  for (double& value : negative.r) value = -value;
  return negative;
}
