// The drags of FREESCALE. Both scale along the axes of the UCS and remember their last values for each drawing.
#pragma once
#include "drag/common_jig.h"
#include "geometry/matrix.h"

class PakEntity;
class SelectionSet;

// What a drag asks for: how the objects are changed, and whether copies are.
struct FreeScale {
  OdGeMatrix3d matrix;
  bool copy = false;
};

// About a base point: first the factor along X, then that along Y, each as a number, a distance or a ratio of lengths.
// RTNORM or RTCAN.
HostStatus askUnevenFactors(const SelectionSet& objects, const OdGePoint3d& base, FreeScale& result);

// Onto a rectangle from this corner; the box holds the objects. All in UCS.
HostStatus askTargetRectangle(const SelectionSet& objects, const OdGePoint3d& firstCorner, const OdGeExtents3d& box,
                              FreeScale& result);
