// Anonymous blocks, images and data links belong to the entities that show them. A mere reference from a layer neither
// copies them with an entity on it nor keeps them when their entities are erased.
#pragma once
#include "database/id.h"

class OdDbObject;

// Whether `object` depends on `other`, which it refers to.
bool dependsOn(const OdDbObject& object, OdDbObjectId other);
