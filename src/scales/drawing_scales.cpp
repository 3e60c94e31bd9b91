#include "scales/drawing_scales.h"

#include <unordered_set>

#include "annotation/annotative.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/layout.h"
#include "editor/document.h"
#include "entities/curve.h"
#include "entities/viewport.h"

// ---- Scales in use ----

namespace {

class UsedScales {
 public:
  std::vector<OdString> names;

  void add(const OdString& name) {
    if (known_.insert(name).second) names.push_back(name);
  }

  void addThoseOf(OdDbDatabase& drawing) {
    std::vector<OdString> ofViewports;
    const auto blocks = drawing.getSymbolTable(drawing.getBlockTableId());
    for (OdDbObjectId id : blocks->newIterator()) {
      const auto block = open<OdDbBlockTableRecord>(id);
      if (block && block->isLayout()) look(*block, &ofViewports);
    }
    for (OdDbObjectId id : blocks->newIterator()) {  // blocks without references can still be inserted later
      const auto block = open<OdDbBlockTableRecord>(id);
      if (block && !block->isLayout() && visited_.insert(id).second) look(*block, nullptr);
    }
    for (const OdString& name : ofViewports) add(name);
  }

 private:
  void look(const OdDbBlockTableRecord& block, std::vector<OdString>* ofViewports) {
    for (OdDbObjectId id : block.newIterator()) {
      const OdRxClass* type = id.objectClass();
      if (!type || type->isDerivedFrom(OdDbCurve::desc())) {
        if (!type || !type->getX(OdDbAnnotativeObjectPE::desc())) continue;  // leaders are curves and can be annotative
      }
      const auto entity = open<OdDbEntity>(id);
      const auto* reference = castTo<OdDbBlockReference>(entity.get());
      if (const auto* viewport = castTo<OdDbViewport>(entity.get())) {
        const auto scale = ofViewports ? viewport->annotationScale() : nullptr;
        if (scale) ofViewports->push_back(scale->getName());
      } else if (entity && getObjectAnnotative(entity.get())) {
        const auto* definition = castTo<OdDbAttributeDefinition>(entity.get());
        if (ofViewports || !definition || definition->isConstant()) addScales(*entity);
      } else if (reference) {
        enter(*reference);
      }
    }
  }

  void enter(const OdDbBlockReference& reference) {
    for (const OdDbAttribute* attribute : reference.attributes()) addScales(*attribute);
    if (!visited_.insert(reference.blockTableRecord()).second) return;
    if (const auto block = open<OdDbBlockTableRecord>(reference.blockTableRecord())) look(*block, nullptr);
  }

  void addScales(const OdDbEntity& entity) {
    for (const OdDbAnnotationScale& scale : getObjectAnnotationScales(&entity)) add(scale.getName());
  }

  std::unordered_set<std::wstring> known_;
  std::unordered_set<OdDbObjectId> visited_;
};

template <class List>
bool has(const List& names, const OdString& name) {
  return std::ranges::find(names, name) != names.end();
}
bool hasNamed(const ScaleList& scales, const OdString& name) {
  return std::ranges::any_of(scales, [&](const ScaleListEntry& scale) { return scale.name == name; });
}

OdDbObjectContextCollection& drawingScales() {
  return *curDatabase()->objectContextManager()->contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION);
}

// Also removes the scale from objects that don't count as using it, such as attribute definitions.
bool removeScale(const OdString& name) {
  const auto scale = drawingScales().getContext(name);
  if (!scale) return false;
  removeScaleFromAll(*curDatabase(), *scale);
  return drawingScales().removeContext(name) == eOk;
}

// A ratio that was typed is meant on paper.
ScaleListEntry onPaper(ScaleListEntry entry) {
  OdDbAnnotationScale scale(entry.name, entry.paperUnits, entry.drawingUnits);
  scale.changeFullSize(1, fullSizeFactor(*curDatabase()));
  entry.paperUnits = scale.getPaperUnits();
  entry.drawingUnits = scale.getDrawingUnits();
  return entry;
}

void store(OdDbObjectId id, const ScaleListEntry& scale) {
  const auto stored = open<OdDbScale>(id, OdDb::kForWrite);
  if (!stored) return;
  const bool isCurrent = id == modelAnnotationScale(*curDatabase());  // CANNOSCALE refers to the scale by name
  stored->setScaleName(scale.name);
  stored->setPaperUnits(scale.paperUnits);
  stored->setDrawingUnits(scale.drawingUnits);
  if (isCurrent) curDatabase()->setHeaderVar(L"CANNOSCALE", {RTSTR, scale.name});
}

OdDbObjectIdArray idsOf(const ScaleList& scales) {
  OdDbObjectIdArray ids;
  for (const ScaleListEntry& scale : scales) ids.push_back(scale.scaleId);
  return ids;
}

}  // namespace

OdString currentScaleName() {
  const OdString name = textVariable(L"CANNOSCALE");
  return name;
}

std::vector<OdString> collectScalesInUse() {
  UsedScales used;
  used.add(currentScaleName());
  used.addThoseOf(*curDatabase());
  return std::move(used.names);
}

// ---- DrawingScaleList ----

DrawingScaleList::DrawingScaleList() : hidesReferenceScales_(shortVariable(L"HIDEXREFSCALES") != 0) {
  UsedScales used;
  used.addThoseOf(*curDatabase());
  usedScaleNames = std::move(used.names);
  loadDrawingScales();
}

// Hides scales that were imported with external references, unless they are in use.
bool DrawingScaleList::isHidden(const OdString& name) const {
  return hidesReferenceScales_ && equalNoCase(name.right(4), L"XREF") && !has(usedScaleNames, name);
}

void DrawingScaleList::loadDrawingScales() {
  scales.clear();
  const auto dictionary = curDatabase()->getScaleListDictionary();
  if (!dictionary) return;
  const OdString current = currentScaleName();
  for (const auto& [key, id] : dictionary->entries()) {
    const auto scale = open<OdDbScale>(id);
    if (!scale || isHidden(scale->scaleName())) continue;
    ScaleListEntry entry{scale->scaleName(), formatText(L"%f:%f", scale->paperUnits(), scale->drawingUnits()),
                         scale->paperUnits(), scale->drawingUnits()};
    entry.inUse = scale->isTemporaryScale() || scale->isUnitScale() || equalNoCase(scale->scaleName(), current);
    entry.scaleId = id;
    entry.dictionaryKey = key;
    scales.push_back(std::move(entry));
  }
}

bool DrawingScaleList::isProtected(const ScaleListEntry& scale) const {
  return scale.inUse || has(usedScaleNames, scale.name) || equalNoCase(scale.name, currentScaleName());
}

bool DrawingScaleList::addDrawingScale(ScaleListEntry& scale) {
  OdDbObjectContextCollection& collection = drawingScales();
  scale = onPaper(scale);
  if (collection.addContext({scale.name, scale.paperUnits, scale.drawingUnits})) return false;
  scale.scaleId = collection.getContext(scale.name)->uniqueIdentifier();
  return true;
}

void DrawingScaleList::redefineScaleByName(const ScaleListEntry& typed) {
  const ScaleListEntry scale = onPaper(typed);
  const int at = findScale(scales, scale.name);
  if (at < 0) return;
  ScaleListEntry& listed = scales[size_t(at)];
  if (listed.name == scale.name && listed.paperUnits == scale.paperUnits && listed.drawingUnits == scale.drawingUnits)
    return;
  store(listed.scaleId, scale);
  listed.name = scale.name;
  listed.paperUnits = scale.paperUnits;
  listed.drawingUnits = scale.drawingUnits;
}

bool DrawingScaleList::deleteDrawingScale(const ScaleListEntry& scale) {
  if (scale.inUse || !removeScale(scale.name)) return false;
  drawingScales().setOrder({});  // renumbers the dictionary keys
  return true;
}

void DrawingScaleList::applyScaleList(const ScaleList& edited) {
  ScaleList ordered = edited;
  const auto stored = drawingScales().contexts();
  const auto entryOf = [&](const OdDbAnnotationScale& scale) {
    return std::ranges::find(ordered, scale.uniqueIdentifier(), &ScaleListEntry::scaleId);
  };
  // Delete scales first, as others can take over their names. Add new ones last.
  for (const OdDbAnnotationScale& scale : stored)
    if (entryOf(scale) == ordered.end() && !isHidden(scale.getName())) removeScale(scale.getName());
  for (const OdDbAnnotationScale& scale : stored) {
    const auto at = entryOf(scale);
    if (at != ordered.end() && (at->name != scale.getName() || at->paperUnits != scale.getPaperUnits() ||
                                at->drawingUnits != scale.getDrawingUnits()))
      store(at->scaleId, onPaper(*at));
  }
  for (ScaleListEntry& scale : ordered) {
    if (!scale.scaleId) addDrawingScale(scale);
  }
  drawingScales().setOrder(idsOf(ordered));
}

void DrawingScaleList::resetDrawingScales(const ScaleList& defaults) {
  const std::vector<OdString> inUse = collectScalesInUse();
  std::erase_if(scales, [&](const ScaleListEntry& scale) {
    return !hasNamed(defaults, scale.name) && !has(inUse, scale.name) && deleteDrawingScale(scale);
  });
  for (const ScaleListEntry& scale : defaults) {
    if (hasNamed(scales, scale.name)) {
      if (!has(inUse, scale.name)) redefineScaleByName(scale);
      continue;
    }
    ScaleListEntry added = scale;
    if (addDrawingScale(added)) scales.push_back(std::move(added));
  }
  drawingScales().setOrder(idsOf(scales));
}
