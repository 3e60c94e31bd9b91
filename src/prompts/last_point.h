// Where the last line or arc of the drawing ended, so that the next one can go on from there.
#pragma once
#include "core/result.h"
#include "geometry/point.h"

class SelectionSet;

enum class LastDrawn { kLine = 0, kArc = 1 };

// WCS. With `setVariables` LASTPOINT and LASTANGLE follow.
void setLastEntityPoint(const OdGePoint3d& end, const OdGeVector3d& direction, LastDrawn type, bool setVariables);
// RTNONE when nothing was drawn in this drawing yet. LASTPOINT becomes the end point.
HostStatus getLastEntityPoint(OdGePoint3d& end, OdGeVector3d& direction, LastDrawn& type);
// LASTPOINT becomes the point at which the first member was picked.
void setLastPointFromPick(const SelectionSet& selection);
