#pragma once
#include "core/result.h"
#include "geometry/point.h"

// Asks for one edge with the dialogue of LINE, without drawing it; WCS. RTNONE when no two points came together.
HostStatus pickRectangleEdge(OdGePoint3d& first, OdGePoint3d& second);
