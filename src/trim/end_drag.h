// Drags an end of a line, arc or elliptical arc along its curve.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbCurve;

// Returns which end is nearer to the point, measured along the curve, or directly for lightweight polylines.
bool pickedEndIsStart(const OdDbCurve& curve, const OdGePoint3d& point);
// Returns RTNORM, RTNONE if nothing changed, or RTCAN.
HostStatus dragEnd(OdDbObjectId id, const OdGePoint3d& picked);
