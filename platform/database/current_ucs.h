#pragma once
#include "database/database.h"
#include "geometry/matrix.h"

// The coordinate system at work in the current space, to the world. Sheets have one of their own.
OdGeMatrix3d currentUcs(const OdDbDatabase& drawing);
