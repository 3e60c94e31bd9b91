#pragma once
#include "database/database.h"
#include "geometry/matrix.h"

// Matrix from the current coordinate system to world coordinates. Each layout has a coordinate system of its own.
OdGeMatrix3d currentUcs(const OdDbDatabase& drawing);

// False for implausibly large coordinates, at which geometry would lose its precision. Some programs write values like
// -6e66 for origins that were never set.
bool hasRoomAt(const OdGePoint3d& origin);
