// Functions of objects that tables and fields need. They can't include its headers.
#pragma once
#include "tables/value.h"

// Reads a property of an object by its name in fields; false if the object doesn't have it.
bool fieldProperty(OdDbObjectId object, const OdString& name, OdValue& value);
