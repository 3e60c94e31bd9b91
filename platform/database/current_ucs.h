#pragma once
#include "database/database.h"
#include "geometry/matrix.h"

// The coordinate system at work in the current space, to the world. Sheets have one of their own.
OdGeMatrix3d currentUcs(const OdDbDatabase& drawing);

// What a program forgot to fill in may read -6e66: whatever is drawn there has no size.
bool hasRoomAt(const OdGePoint3d& origin);
