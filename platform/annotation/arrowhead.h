// Geometry of arrowheads for leaders.
#pragma once
#include "entities/entity.h"

// The parts have no layer or colour set. A null block means the default closed filled arrowhead.
OdDbEntityArray arrowheadParts(const OdGePoint3d& tip, const OdGeVector3d& pointing, const OdGeVector3d& normal,
                               double size, OdDbObjectId block);
