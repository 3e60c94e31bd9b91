// The end of a line, an arc or a part of an ellipse follows the cursor along its curve.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbCurve;

// The end nearer to the point, along the curve; of lightweight polylines straight across.
bool pickedEndIsStart(const OdDbCurve& curve, const OdGePoint3d& point);
// RTNORM, RTNONE when nothing changed, RTCAN.
HostStatus dragEnd(OdDbObjectId id, const OdGePoint3d& picked);
