#include "database/references/inside.h"

#include "core/short_list.h"
#include "core/translation.h"
#include "database/styles/layer_record.h"

using namespace references;

namespace references {
std::vector<OdDbObjectId>* goingTogether = nullptr;

// What objects of the drawing itself use, say a layer, becomes its own.
static void eraseOrMakeOwn(const OdDbDatabase& drawing, std::vector<OdDbObjectId> left) {
  eraseUnused(drawing, left);
  makeOwn(left);
}
static std::vector<OdString> layersHiddenHere(const OdDbBlockTableRecord& reference) {
  const IdSet frozen = layersFrozenInViewports(*reference.database());
  std::vector<OdString> names;
  for (OdDbObjectId id : dependents(*reference.database(), reference.getName()))
    if (const auto layer = open<OdDbLayerTableRecord>(id);
        layer && (frozen.has(id) || (howItShows(*layer) < 2 && isSetHere(*layer))))
      names.push_back(layer->getName());
  return names;
}
static void eraseAllThatCameWith(const OdDbBlockTableRecord& reference) {
  const std::vector<OdDbObjectId> all = allThatCameWith(reference);
  makeOwn(definedBy(reference.objectId()));  // they would go with its block, used or not
  if (!goingTogether) return eraseOrMakeOwn(*reference.database(), all);
  goingTogether->insert(goingTogether->end(), all.begin(), all.end());
}
}  // namespace references

static void emptyBlocksOf(const OdDbDatabase& drawing, const OdString& reference) {
  for (OdDbObjectId id : dependents(drawing, reference))
    if (const auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite)) eraseContents(*block);
}

DetachedTogether::DetachedTogether(const OdDbDatabase& drawing)
    : drawing_(drawing), before_(std::exchange(goingTogether, &left_)) {}
DetachedTogether::~DetachedTogether() {
  goingTogether = before_;
  eraseOrMakeOwn(drawing_, std::move(left_));
}

OdResult OdDbXRefMan::unload(OdDbObjectId id) {
  auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return block.status();
  if (!block->isFromExternalReference()) return eNotApplicable;
  eraseContents(*block), emptyBlocksOf(*block->database(), block->getName());
  block->setUnloaded(true);
  return eOk;
}

OdResult OdDbXRefMan::detach(OdDbObjectId id) {
  auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return block.status();
  if (!block->isFromExternalReference()) return eNotApplicable;
  OdDbDatabase& host = *block->database();
  const Shown shown = shownBy(host, *block);
  if (!shown.byDrawing) return eNotAllowedForThisEntry;
  std::vector<OdDbObjectId> insertions;
  for (OdDbObjectId insertion : block->getBlockReferenceIds()) {
    if (const auto around = blockAround(insertion); !around || !belongsToReference(*around)) {
      insertions.push_back(insertion);
    }
  }
  for (OdDbObjectId insertion : insertions) {
    if (OpenedObject(insertion, OdDb::kForWrite).status() == eOnLockedLayer) return eOnLockedLayer;
  }
  for (OdDbObjectId insertion : insertions) OpenedObject(insertion, OdDb::kForWrite).object()->erase();
  if (!shown.byReferences.empty()) return eOk;  // the others go on showing it
  const std::vector<OdDbObjectId> inner = shownOnlyBy(id);
  tellNames(
      Text{0,
           L"\nHidden layers that are forgotten with \"%s\": %s. -XREF Path, in place of Detach, keeps them hidden."},
      layersHiddenHere(*block), block->getName());
  eraseContents(*block), emptyBlocksOf(host, block->getName());
  eraseAllThatCameWith(*block);
  leaveDefinitions(host, block->getName());
  const OdResult result = block->erase();
  block.close();
  for (OdDbObjectId nested : inner) std::ignore = detach(nested);  // others may show it
  return result;
}
