// Bounding boxes in view coordinates. They are tighter than a world bounding box transformed to the view, whose corners
// would be mostly empty.
#pragma once
#include "database/id.h"
#include "geometry/matrix.h"
#include "geometry/point.h"

class OdDbEntity;

// Ignores layers that are frozen globally or in the viewport.
OdGeExtents3d seenExtentsOf(OdDbObjectId block, OdDbObjectId viewport, const OdGeMatrix3d& toView);
OdGeExtents3d seenExtents(const OdDbEntity& entity, const OdGeMatrix3d& toView);
// True for references to blocks that contain construction lines, at any depth.
bool showsBeyondBox(const OdDbEntity& entity);
