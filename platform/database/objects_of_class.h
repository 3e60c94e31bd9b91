#pragma once
#include "database/database.h"

// Every live object of a class and of those derived from it, in no certain order. Quick, however large the drawing is.
OdDbObjectIdArray objectsOfClass(const OdDbDatabase& drawing, const OdRxClass* type);
