// The box of what is drawn as it is seen: `toView` turns the world. It is closer than the world's box turned, which
// leaves much room in its corners.
#pragma once
#include "database/id.h"
#include "geometry/matrix.h"
#include "geometry/point.h"

class OdDbEntity;

OdGeExtents3d seenExtentsOf(OdDbObjectId block, OdDbObjectId viewport, const OdGeMatrix3d& toView);  // what is thawed
OdGeExtents3d seenExtents(const OdDbEntity& entity, const OdGeMatrix3d& toView);
bool showsBeyondBox(const OdDbEntity& entity);  // a reference to a block that holds construction lines, too
