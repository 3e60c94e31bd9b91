// What the commands that turn and mirror objects in space share.
#pragma once
#include "core/translation.h"
#include "entities/curve.h"

// A line, circle, arc or 2D polyline that the user picked, also inside a block, as it lies in the world.
struct PickedCurve {
  std::unique_ptr<OdDbCurve> curve;
  OdGePoint3d point;  // WCS, on it
};
struct PickedCurveWords {
  Text ask, nothing, not2d, wrongKind;
};
HostStatus pickFlatCurve(const PickedCurveWords& words, bool mayBeLine, PickedCurve& picked);

void tellAngleSettings(const OdString& title);  // "Current positive angle:  ANGDIR=… ANGBASE=…"
