// Unnamed blocks, pictures and links to data belong to the entities that show them. They neither go along with a line
// nor stay when those are erased because a layer points at them; nor do named blocks go along because of that.
#pragma once
#include "database/id.h"

class OdDbObject;

// Whether the object needs the other one, which it refers to.
bool needs(const OdDbObject& object, OdDbObjectId other);
