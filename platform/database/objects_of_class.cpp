#include "database/objects_of_class.h"

#include "database/dictionary.h"
#include "database/drawing_state.h"

OdDbObjectIdArray objectsOfClass(const OdDbDatabase& drawing, const OdRxClass* type) {
  return drawing.state().slots.ofClass(type);
}

OdDbObjectIdArray objectsWithDictionary(const OdDbDatabase& drawing) {
  OdDbObjectIdArray ids;
  for (OdDbObjectId dictionary : objectsOfClass(drawing, OdDbDictionary::desc())) {
    const OdDbObjectId owner(dictionary.stub()->owner());
    if (owner && owner.stub()->object->extensionDictionary() == dictionary) ids.push_back(owner);
  }
  std::ranges::sort(ids, {}, &OdDbObjectId::handle);
  return ids;
}
