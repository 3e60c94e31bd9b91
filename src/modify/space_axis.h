// Functions shared by ROTATE3D and MIRROR3D.
#pragma once
#include "core/translation.h"
#include "entities/curve.h"

// A picked line, circle, arc or 2D polyline, possibly within a block, as a copy in world coordinates.
struct PickedCurve {
  std::unique_ptr<OdDbCurve> curve;
  OdGePoint3d point;  // WCS, on the curve
};
struct PickedCurveWords {
  Text ask, nothing, not2d, wrongKind;
};
HostStatus pickFlatCurve(const PickedCurveWords& words, bool mayBeLine, PickedCurve& picked);

void printAngleSettings(const OdString& title);  // prints "Current positive angle:  ANGDIR=… ANGBASE=…"
