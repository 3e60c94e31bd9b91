// Asks for a cutting plane: by points, by its normal, from a planar curve, or parallel to the view or the UCS.
#pragma once
#include "core/translation.h"
#include "editor/input.h"
#include "geometry/plane.h"

struct CuttingPlaneTexts {
  Text plane;
  Keywords options;  // Object Zaxis View XY YZ ZX 3points, and others that the command handles itself
  Text first, second, third, sameAsFirst, inLine, onPlane, onAxis, noAxis;
  Text through[4];  // for the view, XY, YZ and ZX planes
  Text curve, noPlane;
  // If set, a point at the first question and a second point define a plane parallel to the UCS Z axis.
  const Text* secondUpright = nullptr;
  const Text* sameXY = nullptr;
};

// Returns RTKWORD if the user enters another option of the command.
HostStatus askCuttingPlane(const CuttingPlaneTexts& texts, OdGePlane& plane);
