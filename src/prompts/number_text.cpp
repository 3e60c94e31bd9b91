#include "prompts/number_text.h"

#include "core/length_unit.h"
#include "core/units.h"
#include "core/variables.h"

OdString formatDistanceDimzin1(double value, int unit, int precision) {
  NumberStyle style = linearStyle(unit, precision);
  style.dimzin = 1;
  return distanceText(value, style);
}

OdString formatLinearDistance(double value) {
  const int unit = lengthUnit();
  const double longest = unit == kDecimal || unit == kArchitectural ? 1e11
                         : unit == kEngineering                     ? 1e9
                         : unit == kFractional                      ? 1e12
                                                                    : 1e10;
  return formatDistanceDimzin1(value, unit >= kDecimal && value >= longest ? kScientific : kCurrentUnit);
}

OdString formatAngleDimzin0(double radians, int unit, int precision) {
  const TemporaryVariable allZeros(L"DIMZIN", 0);
  return kvdbAngToS(radians, unit, precision);
}

OdString distanceToString(double value, double threshold) {
  return formatDistanceDimzin1(value, std::abs(value) > threshold ? kScientific : kCurrentUnit);
}

OdString angleToStringDimzin(double angle) {
  const TemporaryVariable allZeros(L"DIMZIN", 1);
  return kvdbAngToS(angle);
}
