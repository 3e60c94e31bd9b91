// Limits the nesting of blocks. Files are read level by level, so deeper contents would be lost when the
// drawing is opened again.
#pragma once
#include "database/id.h"

class OdDbIdMapping;

constexpr int mostLevels = 128;
// Whether the copied objects exceed the limit; reports it to the user.
bool refuseDeepNesting(const OdDbIdMapping& came, OdDbObjectId owner);
