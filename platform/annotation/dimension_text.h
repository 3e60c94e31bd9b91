// Formats measured values for dimensions: units, tolerances, alternate units, prefixes and suffixes, with the format
// codes of multiline text.
#pragma once
#include "database/styles/dimension_settings.h"

enum class Measured : uint8_t { kLength, kAngle };

// `sign` is the prefix if the settings define none: R for a radius, or the diameter sign. Stacked tolerances and limits
// are aligned left, or at the decimal points.
OdString measuredText(const DimensionSettings& settings, Measured kind, double value, std::wstring_view sign = {},
                      bool alignsPoints = false);
double roundedLength(double value, double step);  // rounds to multiples of DIMRND
// Applies the user's text override: empty means the measured text, and each "<>" is replaced by it.
OdString dimensionText(const OdString& own, const OdString& measured);
