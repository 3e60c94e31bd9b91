// Where a style, material or similar object of an external reference is stored: in a dictionary on the reference's
// block, at the same path as in its own drawing.
#pragma once
#include "database/dictionary.h"
#include "database/references/inside.h"

namespace references {
struct PlaceAtReference {
  explicit PlaceAtReference(OdDbObjectId id) {
    if (open<OdDbDictionary>(id)) return;
    while (const auto around = open<OdDbDictionary>(OdDbObjectId(id.stub()->owner()))) {
      names.insert(names.begin(), around->nameAt(id));
      const auto block = open<OdDbBlockTableRecord>(around->ownerId());
      if (block && definitionsOfReference(block->objectId()) == id) reference = block->objectId();
      id = around->objectId();
    }
    if (reference) names.erase(names.begin());
  }
  // The object at the same path in the drawing itself; null if there is none.
  OdDbObjectId likeIn(const OdDbDatabase& drawing) const {
    OdDbObjectId id = drawing.getNamedObjectsDictionaryId();
    for (const OdString& name : names) {
      const auto dictionary = open<OdDbDictionary>(id);
      id = dictionary ? dictionary->getAt(name) : OdDbObjectId();
    }
    return id;
  }
  Opened<OdDbDictionary> ownDictionary() const {
    auto dictionary = open<OdDbDictionary>(reference.database()->getNamedObjectsDictionaryId(), OdDb::kForWrite);
    for (size_t i = 0; i + 1 < names.size(); ++i) {
      auto inner = open<OdDbDictionary>(dictionary->getAt(names[i]), OdDb::kForWrite);
      dictionary = inner ? std::move(inner) : dictionary->setAt(names[i], std::make_unique<OdDbDictionary>());
    }
    return dictionary;
  }
  OdDbObjectId reference;       // null for the drawing's own objects
  std::vector<OdString> names;  // path of dictionary keys, from outermost to innermost
};
}  // namespace references
