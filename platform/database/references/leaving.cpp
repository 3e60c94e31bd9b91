#include "database/references/inside.h"

#include "core/path.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "database/dictionary.h"
#include "database/styles/annotation_scale.h"
#include "database/styles/layer_record.h"
#include "database/styles/linetype_record.h"
#include "database/styles/material.h"
#include "database/styles/text_style.h"

using namespace references;

namespace references {
// Of this one and those that only it shows, at any depth, the ones that the drawing may take nothing from.
static std::vector<OdDbObjectId> refusedWith(OdDbObjectId id) {
  std::vector<OdDbObjectId> refused = refusedReferences(*id.database());
  std::erase_if(refused, [&](OdDbObjectId one) { return isShownBeside(id, one); });
  return refused;
}

// All that came from their files. Where they are inserted stays, and what the drawing noted of them when it was opened:
// dimensions on them would let go. So do the layers that the user has switched, frozen or coloured, with their
// linetypes, and those that the drawing had before.
static void forgetContents(const std::vector<OdDbObjectId>& references) {
  const OdDbDatabase& drawing = *references.front().database();
  const IdSet frozen = layersFrozenInViewports(drawing);
  std::vector<OdDbObjectId> inner, came;
  for (OdDbObjectId id : references)
    if (!shownBy(drawing, *open<OdDbBlockTableRecord>(id)).byDrawing) inner.push_back(id);
  for (OdDbObjectId id : references) {
    const auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
    eraseContents(*block), emptyBlocksOf(drawing, block->getName()), eraseDefinitions(drawing, block->getName());
    for (OdDbObjectId symbol : allThatCameWith(*block)) {
      if (const auto layer = open<OdDbLayerTableRecord>(symbol, OdDb::kForWrite)) {
        const bool stays = isSetHere(*layer) || frozen.has(symbol);
        if (layer->description() == descriptionThatCame(*layer)) layer->setDescription({});
        layer->forgetOthersData();
        if (stays) continue;
      }
      came.push_back(symbol);
    }
    const auto loaded = drawing.state().references.find(id);
    block->setOrigin({});
    if (loaded != drawing.state().references.end()) setNotesOfFile(*block, loaded->second.brought);
    if (block->xData(noteOfFile).empty()) continue;
    registerApplication(block->database(), noteOfLeftOut);
    block->setXData({{1001, noteOfLeftOut}, {1070, 1}});
  }
  const auto scales = open<OdDbDictionary>(drawing.getScaleListDictionaryId(false));
  for (const auto& [name, id] : scales ? scales->entries() : std::vector<OdDbDictionary::Entry>())
    if (const auto scale = open<OdDbScale>(id); scale && scale->scaleName().ends_with(suffixOfReferenceScales))
      came.push_back(id);
  eraseUnused(drawing, came);
  // Objects of the drawing itself keep their styles. What its layers need of the others is there, and empty.
  for (OdDbObjectId id : inner) {
    const auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
    if (!block->getBlockReferenceIds().isEmpty()) continue;
    const auto before = drawing.state().cameAs.find(id);
    const bool isChanged =
        before == drawing.state().cameAs.end() || block->getName() != before->second || block->isUnloaded();
    if (isChanged || !dependents(drawing, block->getName()).empty()) {
      came.push_back(id);
    } else {
      block->erase();
    }
  }
  for (OdDbObjectId id : referencesOf(drawing)) noteNested(id, notedNested(*open<OdDbBlockTableRecord>(id)));
  for (OdDbObjectId id : came) {
    if (const auto linetype = open<OdDbLinetypeTableRecord>(id, OdDb::kForWrite)) {  // a line here may be drawn in it
      linetype->setComments({});
      for (int i = 0; i < linetype->numDashes(); ++i) {
        OdDbLinetypeTableRecord::Dash plain;
        plain.length = linetype->dashLengthAt(i);
        linetype->setDashAt(i, plain);
      }
    }
    if (const auto style = open<OdDbTextStyleTableRecord>(id, OdDb::kForWrite)) {  // not where the fonts lie
      style->setFileName(fileName(style->fileName()));
      style->setBigFontFileName(fileName(style->bigFontFileName()));
    }
    if (id.objectClass() != OdDbBlockTableRecord::desc() && id.objectClass() != OdDbMaterial::desc()) continue;
    const auto object = open<OdDbObject>(id, OdDb::kForWrite);
    const auto made = object->isA()->create();
    auto* block = castTo<OdDbBlockTableRecord>(object.get());
    if (auto* empty = castTo<OdDbBlockTableRecord>(made.get())) {
      empty->setName(block->getName());  // the path is that of the file around it
      empty->setReference(block->isFromExternalReference(), block->isFromOverlayReference());
      for (const wchar_t* kept : {noteOfNested, noteOfFile})
        if (const OdResBufList note = block->xData(kept); !note.empty()) empty->setXData(note);
    }
    const bool isUnloaded = block && block->isUnloaded();
    object->copyFrom(made.get());
    if (isUnloaded) block->setUnloaded(true);
    if (const auto hung = open<OdDbObject>(block ? OdDbObjectId() : object->extensionDictionary(), OdDb::kForWrite))
      hung->erase();
  }
}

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

WithoutRefused::WithoutRefused(OdDbDatabase& drawing) {
  const std::vector<OdDbObjectId> refused = refusedReferences(drawing);
  if (!refused.empty()) changes_.emplace(drawing), forgetContents(refused);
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
  if (const auto refused = refusedWith(id); !refused.empty()) forgetContents(refused);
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
  const std::vector<OdDbObjectId> refused = refusedWith(id);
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
  if (!refused.empty()) forgetContents(refused);
  eraseContents(*block), emptyBlocksOf(host, block->getName());
  eraseAllThatCameWith(*block);
  leaveDefinitions(host, block->getName());
  const OdResult result = block->erase();
  block.close();
  for (OdDbObjectId nested : inner) std::ignore = detach(nested);  // others may show it
  return result;
}

void emptyBlocksOf(const OdDbDatabase& drawing, const OdString& reference) {
  for (OdDbObjectId id : dependents(drawing, reference))
    if (const auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite)) eraseContents(*block);
}
