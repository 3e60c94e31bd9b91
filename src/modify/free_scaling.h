// What FREESCALE makes of objects.
#pragma once
#include "database/id.h"
#include "geometry/matrix.h"
#include "modify/frame_mapping.h"

// Points, lines, arcs, circles, ellipses and polylines, which all but the first two become polylines. False when there
// were others: they stay as they are.
bool mapObjects(const OdDbObjectIdArray& ids, const FrameMapping& mapping);
bool canBeMapped(OdDbObjectId id);

// New objects take the place of the old ones; what can't be scaled unevenly comes in the pieces that it consists of.
// Viewports are scaled themselves. Gives the number of objects that stay as they are, since there is no way.
int scaleUnevenly(const OdDbObjectIdArray& ids, const OdGeMatrix3d& matrix);
