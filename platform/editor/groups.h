// Groups: named or unnamed sets of objects that are selected together.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;

namespace lmutads {
OdDbObjectIdArray getEntityGroup(OdDbObjectId entity, bool selectableOnly = true);  // groups that contain the entity
bool existGroups(const OdDbDatabase* database);
// "*A" creates the next unnamed group. Returns null if the name is in use.
OdDbObjectId createGroups(const OdString& name, const OdDbObjectIdArray& members, OdDbDatabase* database);
}  // namespace lmutads
