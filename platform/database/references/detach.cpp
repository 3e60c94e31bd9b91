#include "database/references/inside.h"

using namespace references;

namespace references {
static std::vector<OdDbObjectId>* goingTogether = nullptr;

// Symbols that the drawing itself uses become ordinary ones.
static void eraseOrMakeOwn(const OdDbDatabase& drawing, std::vector<OdDbObjectId> left) {
  eraseUnused(drawing, left);
  bindRecords(left);
}
static void eraseAllThatCameWith(const OdDbBlockTableRecord& reference) {
  const std::vector<OdDbObjectId> all = symbolsAndDefinitionsOf(reference);
  bindRecords(definedBy(reference.objectId()));  // they are stored on the block
  if (!goingTogether) return eraseOrMakeOwn(*reference.database(), all);
  goingTogether->insert(goingTogether->end(), all.begin(), all.end());
}
}  // namespace references

BatchDetach::BatchDetach(const OdDbDatabase& drawing)
    : drawing_(drawing), before_(std::exchange(goingTogether, &left_)) {}
BatchDetach::~BatchDetach() {
  goingTogether = before_;
  eraseOrMakeOwn(drawing_, std::move(left_));
}

OdResult OdDbXRefMan::unload(OdDbObjectId id) {
  auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return block.status();
  if (!block->isFromExternalReference()) return eNotApplicable;
  eraseContents(*block);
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
  std::vector<OdDbObjectId> insertions = block->getBlockReferenceIds();
  std::erase_if(insertions, [](OdDbObjectId insertion) {
    const auto around = blockAround(insertion);
    return around && belongsToReference(*around);
  });
  for (OdDbObjectId insertion : insertions)
    if (OpenedObject(insertion, OdDb::kForWrite).status() == eOnLockedLayer) return eOnLockedLayer;
  for (OdDbObjectId insertion : insertions) OpenedObject(insertion, OdDb::kForWrite).object()->erase();
  if (!shown.byReferences.empty()) return eOk;  // other references still contain it
  const std::vector<OdDbObjectId> inner = shownOnlyBy(id);
  eraseContents(*block);
  eraseAllThatCameWith(*block);
  leaveDefinitions(host, block->getName());
  const OdResult result = block->erase();
  block.close();
  for (OdDbObjectId nested : inner) std::ignore = detach(nested);  // fails if other references contain it
  return result;
}
