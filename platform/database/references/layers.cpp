#include "database/references/inside.h"

#include "database/dictionary.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"

namespace references {
// Visits the layers frozen in each viewport. `visit` returns true if it has changed the list.
template <class Visit>
static void forEachFrozenList(const OdDbDatabase& drawing, const Visit& visit) {
  if (!viewportLayers.frozen) return;
  for (OdDbObjectId block : drawing.getBlockTable()->newIterator()) {
    for (OdDbObjectId viewport : open<OdDbBlockTableRecord>(block)->viewports()) {
      OdDbObjectIdArray frozen = viewportLayers.frozen(viewport);
      if (visit(frozen)) viewportLayers.setFrozen(viewport, frozen);
    }
  }
}

// With its viewport overrides, and frozen in the same viewports.
OdDbObjectId copyOfLayer(OdDbObjectId id, const OdString& name) {
  const auto layer = open<OdDbLayerTableRecord>(id);
  auto copy = cloneOf(*layer);
  copy->setName(name);
  const auto made = id.database()->getLayerTable(OdDb::kForWrite)->add(std::move(copy));
  if (const auto looks = open<OdDbDictionary>(layer->extensionDictionary())) {
    made->createExtensionDictionary();
    const auto here = open<OdDbDictionary>(made->extensionDictionary(), OdDb::kForWrite);
    for (const auto& [key, record] : looks->entries())
      if (isLayerOverride(key)) here->setAt(key, cloneOf(*open<OdDbXrecord>(record)));
  }
  forEachFrozenList(*id.database(), [&](OdDbObjectIdArray& frozen) {
    const bool isFrozen = frozen.contains(id);
    if (isFrozen) frozen.append(made->objectId());
    return isFrozen;
  });
  return made->objectId();
}

void forgetErasedLayers(const OdDbDatabase& drawing) {
  drawing.getLayerStateManager()->forgetErasedLayers();
  forEachFrozenList(drawing, [](OdDbObjectIdArray& frozen) {
    return std::erase_if(frozen, [](OdDbObjectId layer) { return layer.isErased(); }) > 0;
  });
}
}  // namespace references
