// On which side of a curve a point lies, as seen in the view, and how far off.
#pragma once
#include "entities/curve.h"

struct OffsetSide {
  bool isRight = true;  // of the direction of travel: where offsets of a positive distance go
  double distance = 0;  // an open curve goes on straight beyond its ends
};
bool findOffsetSide(const OdDbCurve& curve, const OdGePoint3d& point, const OdGeVector3d& viewDirection,
                    OffsetSide& side);
