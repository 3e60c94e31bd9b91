#pragma once
#include "database/database.h"

// Objects of a class and its subclasses, without erased ones, in no particular order. Uses an index, so it
// is fast in large drawings.
OdDbObjectIdArray objectsOfClass(const OdDbDatabase& drawing, const OdRxClass* type);

// Objects with an extension dictionary, ordered by handle, without erased ones. Finds application data without
// iterating over the whole drawing.
OdDbObjectIdArray objectsWithDictionary(const OdDbDatabase& drawing);
