// Measurements as dimensions show them: units, tolerances, alternate units, prefixes and suffixes, with the format
// codes of a text of several lines.
#pragma once
#include "database/styles/dimension_settings.h"

enum class Measured : uint8_t { kLength, kAngle };

// `sign` stands before the number where the settings give no prefix: R for a radius, the diameter sign. Stacked
// deviations and limits begin at one place, or have their decimal points below one another.
OdString measuredText(const DimensionSettings& settings, Measured kind, double value, std::wstring_view sign = {},
                      bool alignsPoints = false);
double roundedLength(double value, double step);  // as DIMRND has it
// What a user put in its place: empty is the measured text, and so is each "<>" in it.
OdString dimensionText(const OdString& own, const OdString& measured);
