#pragma once
#include "core/translation.h"
#include "geometry/point.h"

// Error messages for invalid points.
struct AlignmentRefusals {
  Text secondIsFirst, thirdIsSecond, thirdIsFirst, onOneLine;
};

// Why the point is invalid after those before it; null if it is valid.
inline const Text* refusal(const OdGePoint3dArray& before, const OdGePoint3d& p, const AlignmentRefusals& texts) {
  if (before.size() == 1 && p == before[0]) return &texts.secondIsFirst;
  if (before.size() < 2) return nullptr;
  if (p == before[0]) return &texts.thirdIsFirst;
  if (p == before[1]) return &texts.thirdIsSecond;
  return (before[0] - p).isParallelTo(before[1] - p) ? &texts.onOneLine : nullptr;
}
