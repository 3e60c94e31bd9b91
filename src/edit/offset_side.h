// On which side of a curve a point lies, as seen in the view, and how far off.
#pragma once
#include "entities/curve.h"

// Lines have no plane of their own: they are offset as they were drawn, other straight curves in the plane of the UCS,
// and all across the view where that is seen from the edge. False for what is not flat, and for a line that points at
// the viewer.
bool findOffsetPlane(const OdDbCurve& curve, const OdGeVector3d& viewDirection, OdGePlane& plane);

struct OffsetSide {
  bool isRight = true;  // of the direction of travel: where offsets of a positive distance go
  double distance = 0;  // an open curve goes on straight beyond its ends
};
bool findOffsetSide(const OdDbCurve& curve, const OdGePoint3d& point, const OdGeVector3d& viewDirection,
                    OffsetSide& side);
