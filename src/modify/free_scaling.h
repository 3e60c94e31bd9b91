// Conversions of objects for FREESCALE.
#pragma once
#include "database/id.h"
#include "geometry/matrix.h"
#include "modify/frame_mapping.h"

// Maps points, lines, arcs, circles, ellipses and polylines; all except points and lines become polylines. Returns
// false if other objects were skipped.
bool mapObjects(const OdDbObjectIdArray& ids, const FrameMapping& mapping);
bool canBeMapped(OdDbObjectId id);

// Scales objects non-uniformly and replaces them by the results, in pieces if the class can't represent it. Viewports
// are scaled directly. Returns the number of objects that can't be scaled.
int scaleUnevenly(const OdDbObjectIdArray& ids, const OdGeMatrix3d& matrix);
