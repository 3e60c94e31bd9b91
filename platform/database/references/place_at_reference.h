// Where a style, a material or the like hangs that came with a reference: on the block of that, under the names that
// its own drawing has for the place.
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
  // What a drawing itself has there; null when there is nothing.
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
  OdDbObjectId reference;       // null for what is the drawing's own
  std::vector<OdString> names;  // from there on
};
}  // namespace references
