// Groups: named or unnamed sets of objects that are selected together.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;

namespace lmutads {
OdDbObjectIdArray getEntityGroup(OdDbObjectId entity, bool selectableOnly = true);  // the groups it is in
bool existGroups(const OdDbDatabase* database);
// "*A" gives the next unnamed group. Null when the name is taken.
OdDbObjectId createGroups(const OdString& name, const OdDbObjectIdArray& members, OdDbDatabase* database);
}  // namespace lmutads
