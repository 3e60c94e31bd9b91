// The arrowhead at the end of a leader.
#pragma once
#include "entities/entity.h"

// Without properties of their own. A null block: closed and filled.
OdDbEntityArray arrowheadParts(const OdGePoint3d& tip, const OdGeVector3d& pointing, const OdGeVector3d& normal,
                               double size, OdDbObjectId block);
