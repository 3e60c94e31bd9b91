// Replaces single items of an array by other objects.
#pragma once
#include "core/result.h"
#include "database/id.h"

// Asks for the replacement objects, then for the items to replace. RTNORM when the user has finished.
HostStatus replaceArrayItems(OdDbObjectId array, OdDbObjectId body);

// Whether a pick hit an item of this array. `containers` are the nested references, innermost first.
bool itemBelongsToArray(const OdDbObjectIdArray& containers, OdDbObjectId body);
