// What commands do to a list of objects, each in one step.
#pragma once
#include "core/result.h"
#include "database/id.h"

void highlightObjectIds(const OdDbObjectIdArray& ids, bool on);
void eraseObjectIds(const OdDbObjectIdArray& ids);  // what doesn't open for write stays
// Drawn anew; with the report the command line tells of it as after REGEN.
void updateEntitiesAndReport(const OdDbObjectIdArray& ids, bool report);
