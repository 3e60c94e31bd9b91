// The tolerance display of dimensions, which is determined by several dimension variables together. Works with styles
// and with single dimensions.
#pragma once
#include <algorithm>
#include <cmath>

#include "core/result.h"

enum ToleranceMethod { kNoTolerance, kSymmetricalTolerance, kDeviationTolerance, kLimitsTolerance, kBasicTolerance };

template <class Settings>
int toleranceMethod(const Settings& settings) {
  if (settings.dimlim()) return kLimitsTolerance;
  if (settings.dimtol()) return settings.dimtp() == settings.dimtm() ? kSymmetricalTolerance : kDeviationTolerance;
  return settings.dimgap() < 0 ? kBasicTolerance : kNoTolerance;
}

// Equal deviations would be read as a symmetrical tolerance, so they are made to differ by a negligible amount.
template <class Settings>
OdResult setDeviations(Settings& settings, int method, double upper, double lower) {
  if (method == kSymmetricalTolerance) lower = upper;
  if (method == kDeviationTolerance && upper == lower) lower += 1e-10 * std::max(1.0, std::abs(lower));
  if (const OdResult result = settings.setDimtp(upper)) return result;
  return settings.setDimtm(lower);
}

template <class Settings>
OdResult setToleranceMethod(Settings& settings, int method) {
  // The frame is stored as a negative gap.
  if (method == kBasicTolerance && settings.dimgap() == 0) return eInvalidInput;
  settings.setDimtol(method == kSymmetricalTolerance || method == kDeviationTolerance);
  settings.setDimlim(method == kLimitsTolerance);
  setDeviations(settings, method, settings.dimtp(), settings.dimtm());
  return settings.setDimgap(std::abs(settings.dimgap()) * (method == kBasicTolerance ? -1 : 1));
}
