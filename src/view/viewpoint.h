// A view direction as two angles: in the XY plane, and from it.
#pragma once
#include "core/result.h"
#include "geometry/point.h"

struct ViewpointAngles {
  double fromX = OdaPI * 1.5, fromPlane = OdaPI2;  // radians; the default is the plan view
};
ViewpointAngles anglesOf(const OdGeVector3d& direction);
OdGeVector3d directionOf(const ViewpointAngles& angles);

// `direction` points from the target to the viewer; WCS. Zooms to the whole drawing.
HostStatus lookFrom(const OdGeVector3d& direction, double twist = 0);

// Opens a dialog with a dial for each angle.
void chooseViewpoint();
