// Previews and prompts of FREESCALE. Both functions scale along the UCS axes and remember their last values per
// drawing.
#pragma once
#include "drag/common_jig.h"
#include "geometry/matrix.h"

class PakEntity;
class SelectionSet;

// The result of the prompts.
struct FreeScale {
  OdGeMatrix3d matrix;
  bool copy = false;
};

// Asks for the scale factors along X and Y, each as a number, a distance or a ratio of lengths. RTNORM or RTCAN.
HostStatus askUnevenFactors(const SelectionSet& objects, const OdGePoint3d& base, FreeScale& result);

// Asks for the rectangle to which the objects are scaled. `box` is their bounding box. All in UCS.
HostStatus askTargetRectangle(const SelectionSet& objects, const OdGePoint3d& firstCorner, const OdGeExtents3d& box,
                              FreeScale& result);
