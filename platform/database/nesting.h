// How many blocks may lie in one another. Files are read level by level: of more than these the middle would be gone
// the next day, and that may be the user's own.
#pragma once
#include "database/id.h"

class OdDbIdMapping;

constexpr int mostLevels = 128;
bool isTooDeep(const OdDbIdMapping& came, OdDbObjectId owner);  // what has come in there; that is told
