#include "prompts/number_text.h"

#include "core/units.h"

OdString formatDistanceDimzin1(double value, int unit, int precision) {
  return distanceText(value, linearStyle(unit, precision).withZeros(1));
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
  return directionText(radians, angularStyle(unit, precision).withZeros(0));
}

OdString distanceToString(double value, double threshold) {
  return formatDistanceDimzin1(value, std::abs(value) > threshold ? kScientific : kCurrentUnit);
}

OdString angleToStringDimzin(double angle) { return directionText(angle, angularStyle().withZeros(1)); }
