// Coordinate system of the screen in the world: arbitrary-axis rule for the view direction, rotated by the twist angle.
#pragma once
#include "geometry/matrix.h"

OdGeMatrix3d screenAxes(const OdGePoint3d& target, const OdGeVector3d& direction, double twist);
