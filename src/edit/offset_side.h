// Finds out on which side of a curve a point is in the current view, and at what distance.
#pragma once
#include "entities/curve.h"

// The plane in which the curve is offset. Lines use the plane they were drawn in, other straight curves the UCS plane,
// and both the view plane if that plane is seen edge-on. Returns false for non-planar curves, and for lines seen
// end-on.
bool findOffsetPlane(const OdDbCurve& curve, const OdGeVector3d& viewDirection, OdGePlane& plane);

struct OffsetSide {
  bool isRight = true;  // right of the direction of travel, which is the positive side
  double distance = 0;  // open curves are extended straight beyond their ends
};
bool findOffsetSide(const OdDbCurve& curve, const OdGePoint3d& point, const OdGeVector3d& viewDirection,
                    OffsetSide& side);
