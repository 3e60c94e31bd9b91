// Lists of precisions, units and signs, by what they show.
#pragma once
#include <span>

#include "core/translation.h"
#include "core/value_format.h"
#include "windows/controls.h"

// Which zero an entry of the precisions shows: 0 with so many decimals in a unit. Item data: the precision, -1 the
// current one.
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
void selectPrecision(const CComboBox& list, int precision);  // -1: the current one
int selectedPrecision(const CComboBox& list);

// Signs as users choose them: some entries, or anything that is typed. The first entry stands for the empty sign.
struct SignEntry {
  Text text;
  const wchar_t* sign;
};
void fillSigns(const CComboBox& list, std::span<const SignEntry> signs);
void showSign(const CComboBox& list, std::span<const SignEntry> signs, const OdString& sign);
OdString typedSign(const CComboBox& list, std::span<const SignEntry> signs);
