#pragma once
#include "core/result.h"
#include "geometry/point.h"

// Asks for two points like LINE, without drawing; WCS. RTNONE if the user doesn't enter both.
HostStatus pickRectangleEdge(OdGePoint3d& first, OdGePoint3d& second);
