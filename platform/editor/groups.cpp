#include "editor/groups.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/group.h"
#include "database/id_mapping.h"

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

void copyGroups(const OdDbIdMapping& mapping, OdDbDatabase* to) {
  std::vector<std::pair<OdDbObjectId, OdDbObjectIdArray>> copies;  // in the order in which the groups turn up
  for (const OdDbIdPair& pair : mapping) {
    if (!pair.isCloned || !pair.isPrimary) continue;
    for (OdDbObjectId id : lmutads::getEntityGroup(pair.key, false)) {
      auto at = std::find_if(copies.begin(), copies.end(), [&](const auto& copy) { return copy.first == id; });
      if (at == copies.end()) at = copies.insert(copies.end(), {id, {}});
      at->second.append(pair.value);
    }
  }
  for (const auto& [id, members] : copies) {
    const bool isWhole = open<OdDbGroup>(id)->numEntities() == members.length();
    if (isWhole) lmutads::createGroups(L"*A", members, to);
  }
}
