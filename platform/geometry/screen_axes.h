// The axes of the screen in the world: the arbitrary-axis rule for the line of sight, turned by the twist.
#pragma once
#include "geometry/matrix.h"

OdGeMatrix3d screenAxes(const OdGePoint3d& target, const OdGeVector3d& direction, double twist);
