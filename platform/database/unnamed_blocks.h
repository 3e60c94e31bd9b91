// An unnamed block belongs to what shows it: the cells of a table neither go along with a line nor stay when the table
// is erased because a layer points at them.
#pragma once
#include "database/id.h"

class OdDbObject;

// Whether the object needs the other one, which it refers to.
bool needs(const OdDbObject& object, OdDbObjectId other);
