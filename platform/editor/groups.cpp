#include "editor/groups.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/group.h"

namespace lmutads {

OdDbObjectIdArray getEntityGroup(OdDbObjectId entity, bool selectableOnly) {
  OdDbObjectIdArray groups;
  auto object = open<OdDbObject>(entity);
  if (!object) return groups;
  for (OdDbObjectId id : object->persistentReactors()) {
    auto group = open<OdDbGroup>(id);
    if (group && (group->isSelectable() || !selectableOnly)) groups.append(id);
  }
  return groups;
}

bool existGroups(const OdDbDatabase* database) {
  auto groups = database ? database->getGroupDictionary() : Opened<OdDbDictionary>();
  return groups && groups->numEntries() > 0;
}

OdDbObjectId createGroups(const OdString& name, const OdDbObjectIdArray& members, OdDbDatabase* database) {
  const OdDbObjectId dictionary = database ? database->getGroupDictionaryId() : OdDbObjectId();
  auto groups = open<OdDbDictionary>(dictionary, OdDb::kForWrite);
  if (!groups || groups->has(name)) return {};
  auto group = groups->setAt(name, std::make_unique<OdDbGroup>());
  if (!group) return {};
  if (name.starts_with(L'*')) group->setAnonymous();
  group->append(members);
  return group->objectId();
}

}  // namespace lmutads
