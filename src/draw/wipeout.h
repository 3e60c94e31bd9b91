// Creates wipeouts, which hide the objects below them.
#pragma once
#include "database/id.h"
#include "geometry/point.h"

class OdDbEntity;

// Creates a wipeout in the current space; points are in WCS. `source` provides the plane, colour and linetype. Returns
// null if the area is zero.
OdDbObjectId createWipeout(const OdGePoint3dArray& points, const OdDbEntity* source = nullptr);
// Appends points along a closed curve. `chords` is the number of chords for a full circle.
void addBoundaryPoints(const OdDbEntity& curve, int chords, OdGePoint3dArray& points);
