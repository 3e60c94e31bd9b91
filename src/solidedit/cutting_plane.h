// The plane that cuts solids: through points, across an axis, of a curve, along the view or the UCS.
#pragma once
#include "core/translation.h"
#include "editor/input.h"
#include "geometry/plane.h"

struct CuttingPlaneTexts {
  Text plane;
  Keywords options;  // Object Zaxis View XY YZ ZX 3points, and others that the command answers itself
  Text first, second, third, sameAsFirst, inLine, onPlane, onAxis, noAxis;
  Text through[4];  // the view, XY, YZ, ZX
  Text curve, noPlane;
  // With these, a point at the first question and a second one give a plane along the UCS Z axis.
  const Text* secondUpright = nullptr;
  const Text* sameXY = nullptr;
};

// RTKWORD: one of the command's own options.
HostStatus askCuttingPlane(const CuttingPlaneTexts& texts, OdGePlane& plane);
