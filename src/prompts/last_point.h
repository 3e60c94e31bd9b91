// End point of the last line or arc, from which the next one can continue.
#pragma once
#include "core/result.h"
#include "geometry/point.h"

class SelectionSet;

enum class LastDrawn { kLine = 0, kArc = 1 };

// `end` and `direction` are in WCS. With setVariables, also sets LASTPOINT and LASTANGLE.
void setLastEntityPoint(const OdGePoint3d& end, const OdGeVector3d& direction, LastDrawn type, bool setVariables);
// Also sets LASTPOINT. Returns RTNONE if nothing was drawn in this drawing yet.
HostStatus getLastEntityPoint(OdGePoint3d& end, OdGeVector3d& direction, LastDrawn& type);
// Sets LASTPOINT to the point where the first object was picked.
void setLastPointFromPick(const SelectionSet& selection);
