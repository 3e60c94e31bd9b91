// Operations on lists of objects.
#pragma once
#include "core/result.h"
#include "database/id.h"

void highlightObjectIds(const OdDbObjectIdArray& ids, bool on);
void eraseObjectIds(const OdDbObjectIdArray& ids);  // skips objects that can't be opened for writing
void makeEntityVisible(OdDbObjectId id);
// Regenerates the objects; with `report`, prints the same message as REGEN.
void updateEntitiesAndReport(const OdDbObjectIdArray& ids, bool report);
