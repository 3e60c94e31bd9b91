// Settings for CKvHatchLoopBuilder::createHatch.
#pragma once
#include <optional>

#include "boundary/loop_geometry.h"
#include "core/color.h"
#include "core/text.h"
#include "editor/output.h"
#include "geometry/point.h"

enum class HatchOrigin { kPoint, kLowerLeft, kLowerRight, kUpperRight, kUpperLeft, kCenter };  // values of HPORIGINMODE

struct HatchSettings {
  bool separate = false;  // create a separate hatch for each outer loop
  KeepBoundary keepBoundary = KeepBoundary::kExisting;
  bool associative = false;
  // Origin of the pattern: a given point, or a position in the extents of the hatch.
  HatchOrigin origin = HatchOrigin::kPoint;
  // In the plane of the hatch; for a position in the extents, that is returned here.
  OdGePoint2d originPoint;
  DrawOrder drawOrder{};  // relative to the boundary objects; by default unchanged
  bool annotative = false;
  bool explode = false;  // create the lines of the pattern as single objects
  OdString layer;        // empty: the current layer, or that of the edited hatch
  std::optional<OdCmTransparency> transparency;
};
