// How CKvHatchLoopBuilder::createHatch makes hatches.
#pragma once
#include <optional>

#include "boundary/loop_geometry.h"
#include "core/color.h"
#include "core/text.h"
#include "editor/output.h"
#include "geometry/point.h"

enum class HatchOrigin { kPoint, kLowerLeft, kLowerRight, kUpperRight, kUpperLeft, kCenter };  // as in HPORIGINMODE

struct HatchSettings {
  bool separate = false;  // a hatch for each outer loop
  KeepBoundary keepBoundary = KeepBoundary::kExisting;
  bool associative = false;
  HatchOrigin origin = HatchOrigin::kPoint;  // of the pattern: the point, or a place in the box of the hatch
  OdGePoint2d originPoint;                   // in the plane of the hatch; the place in the box is put here
  DrawOrder drawOrder{};                     // none; reference: the objects that bound the hatches
  bool annotative = false;
  bool explode = false;  // into the lines of the pattern
  OdString layer;        // empty: the current one, or that of the edited hatch
  std::optional<OdCmTransparency> transparency;
};
