// Fills combo boxes for precisions, units and separators.
#pragma once
#include <span>

#include "core/translation.h"
#include "core/value_format.h"
#include "windows/controls.h"

// Each precision is displayed as a zero in this format. Item data: the precision, or -1 for the current one.
enum class PrecisionOf {
  kDecimal,
  kArchitectural,
  kEngineering,
  kFractional,
  kScientific,
  kDegMinSec,
  kGrads,
  kRadians,
  kSurveyor
};
void fillPrecisions(const CComboBox& list, PrecisionOf kind);
void selectPrecision(const CComboBox& list, int precision);  // -1 selects the current precision
int selectedPrecision(const CComboBox& list);

// Separators can be selected or typed. The first entry means an empty separator.
struct SignEntry {
  Text text;
  const wchar_t* sign;
};
void fillSigns(const CComboBox& list, std::span<const SignEntry> signs);
void showSign(const CComboBox& list, std::span<const SignEntry> signs, const OdString& sign);
OdString typedSign(const CComboBox& list, std::span<const SignEntry> signs);
