// Prompt for a second point that gives a direction or displacement. Without an object snap it gets the height of the
// base, since the mouse can't indicate heights in plan view. kvedGetPoint, for drawing, uses the current elevation
// instead.
#pragma once
#include "editor/input.h"

HostStatus getLevelPoint(const OdGePoint3d& base, const OdString& prompt, OdGePoint3d& point);
// Prints a note if two points (UCS) have different heights, which isn't visible in plan view.
void noteHeightDifference(const OdGePoint3d& from, const OdGePoint3d& to);
