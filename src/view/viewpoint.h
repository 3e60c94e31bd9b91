// From where the model is looked at, as two angles: around the Z axis, and up from the XY plane.
#pragma once
#include "core/result.h"
#include "geometry/point.h"

struct ViewpointAngles {
  double fromX = OdaPI * 1.5, fromPlane = OdaPI2;  // radians; these look straight down
};
ViewpointAngles anglesOf(const OdGeVector3d& direction);
OdGeVector3d directionOf(const ViewpointAngles& angles);

// WCS, from the target to the viewer; all of the drawing is shown then.
HostStatus lookFrom(const OdGeVector3d& direction, double twist = 0);

// The dialog with a dial for each of the two angles.
void chooseViewpoint();
