// Other objects in the place of single items.
#pragma once
#include "core/result.h"
#include "database/id.h"

// Asks for the objects and then for item after item. RTNORM when the user has finished.
HostStatus replaceArrayItems(OdDbObjectId array, OdDbObjectId body);

// What a pick went through, innermost first: an item of an array, then the array.
bool itemBelongsToArray(const OdDbObjectIdArray& containers, OdDbObjectId body);
