#pragma once
#include "database/database.h"

// Every live object of a class and of those derived from it, in no certain order. Quick, however large the drawing is.
OdDbObjectIdArray objectsOfClass(const OdDbDatabase& drawing, const OdRxClass* type);

// Live ones that have an extension dictionary, in the order of their handles: whoever keeps something there finds it
// without a walk through the drawing.
OdDbObjectIdArray objectsWithDictionary(const OdDbDatabase& drawing);
