// Areas that hide what lies below them.
#pragma once
#include "database/id.h"
#include "geometry/point.h"

class OdDbEntity;

// Along points of the world; the source gives its plane, colour and linetype. In the current space; null when there is
// no area.
OdDbObjectId createWipeout(const OdGePoint3dArray& points, const OdDbEntity* source = nullptr);
// Points along a closed curve, arcs by so many chords for a full turn.
void addBoundaryPoints(const OdDbEntity& curve, int chords, OdGePoint3dArray& points);
