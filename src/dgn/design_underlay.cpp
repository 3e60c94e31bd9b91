#include "dgn/design_underlay.h"

#include "blocks/block_reference.h"
#include "blocks/spatial_filter.h"
#include "controls/input_file.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "core/units.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/followed_files.h"
#include "database/symbol_tables.h"
#include "dgn/convert.h"
#include "images/underlay_definition.h"
#include "images/underlay_reference.h"

double designUnitsHere(const DesignFile& file, bool masterUnits) {
  const int unit = dgnUnit(masterUnits ? file.masterUnit : file.subUnit);
  return (unit ? kvedGetUnitsConversion(unit) : 1) * (masterUnits ? 1 : file.subsPerMaster);
}

void printLeftOut(const OdString& path, const DgnLeftOut& leftOut, const OdDbDatabase& made) {
  if (leftOut.elements) kvutPrintf(Text{0, L"\n%d elements of unknown kinds were left out."}, leftOut.elements);
  if (leftOut.references)
    kvutPrintf(Text{0, L"\nReferences of the file to %d other files were left out."}, leftOut.references);
  if (!leftOut.isCutOff) return;
  int count = 0;
  for ([[maybe_unused]] OdDbObjectId id : open<OdDbBlockTableRecord>(made.getModelSpaceId())->newIterator()) ++count;
  warnTruncatedFile(path, count);
}
void printLeftOut(const OdString& path, const DesignFile& file) {
  DgnLeftOut leftOut;
  if (const auto made = drawingFromDgn(file, {}, nullptr, leftOut)) printLeftOut(path, leftOut, *made);
}

static void clipLike(const OdDbUnderlayReference& underlay, OdDbBlockReference& reference) {
  OdGePoint2dArray outline = underlay.clipBoundary();
  if (outline.isEmpty()) return;
  if (outline.size() == 2) {
    const OdGePoint2d one = outline[0], other = outline[1];
    outline = {one, {other.x, one.y}, other, {one.x, other.y}};
  }
  OdDbSpatialFilter::Definition clip;
  clip.normal = underlay.normal();
  clip.origin = underlay.position();
  const OdGeMatrix3d toWorld =
      OdGeMatrix3d::translation(clip.origin.asVector()) * OdGeMatrix3d::planeToWorld(clip.normal);
  clip.worldToClip = toWorld.inverse();
  clip.worldToBlock = reference.blockTransform().inverse();
  for (const OdGePoint2d& corner : outline)
    clip.points.append((clip.worldToClip * underlay.transform() * OdGePoint3d(corner)).convert2d());
  auto filter = std::make_unique<OdDbSpatialFilter>();
  filter->setDefinition(clip, underlay.isClipped());
  filter->setFilterInverted(underlay.isClipInverted());
  setSpatialFilter(reference, std::move(filter));
}

// Erases objects on layers that are off in the underlay. Scales linetypes, because those of an underlay were scaled
// with it, while those in a block aren't.
static void showLike(OdDbObjectId underlay, const std::set<OdString>& layersOff, OdDbDatabase& design) {
  const double factor = std::abs(open<OdDbUnderlayReference>(underlay)->scaleFactors().sx);
  for (OdDbObjectId owner : design.getBlockTable()->newIterator())
    for (OdDbObjectId id : open<OdDbBlockTableRecord>(owner)->newIterator()) {
      const auto entity = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
      if (!entity) continue;
      entity->setLinetypeScale(entity->linetypeScale() * factor / underlay.database()->ltscale());
      if (layersOff.contains(entity->layer()) && !castTo<OdDbBlockReference>(entity.get())) entity->erase();
    }
}

OdResult insertDesign(OdDbDatabase& drawing, OdDbObjectId& block, const OdString& name, OdDbDatabase& design) {
  const auto blocks = drawing.getBlockTable(), cells = design.getBlockTable();
  std::vector<std::pair<OdDbObjectId, OdString>> taken;
  for (OdDbObjectId id : cells->newIterator()) {
    const auto cell = open<OdDbBlockTableRecord>(id);
    if (!cell->isLayout() && blocks->has(cell->getName())) taken.emplace_back(id, cell->getName());
  }
  for (const auto& [id, own] : taken) {
    OdString free = own;
    for (int i = 2; blocks->has(free) || cells->has(free); ++i) free = formatText(L"%s_%d", own, i);
    open<OdDbBlockTableRecord>(id, OdDb::kForWrite)->setName(free);
  }
  return drawing.insert(block, name, design);
}

OdResult bindDesignUnderlay(OdDbObjectId id, const OdString& name) {
  OdDbDatabase& drawing = *id.database();
  OdString path;
  if (const auto definition = open<OdDbUnderlayDefinition>(id)) path = definition->foundFile();
  if (drawing.getBlockTable()->has(name)) return eDuplicateKey;
  std::map<std::set<OdString>, OdDbObjectIdArray> underlays;  // by the set of layers that are off
  for (OdDbObjectId owner : drawing.getBlockTable()->newIterator()) {
    for (OdDbObjectId entity : open<OdDbBlockTableRecord>(owner)->newIterator()) {
      const auto underlay = open<OdDbUnderlayReference>(entity);
      if (!underlay || underlay->definitionId() != id) continue;
      const std::vector<OdString> off = underlay->layersOff();
      underlays[{off.begin(), off.end()}].append(entity);
    }
  }
  if (underlays.empty()) underlays[{}];
  for (const auto& [layersOff, entities] : underlays) {
    DgnLeftOut leftOut;
    const auto source = drawingFromDgn(path, {}, nullptr, leftOut);
    if (!source) return eInvalidInput;
    printLeftOut(path, leftOut, *source);
    if (!entities.isEmpty()) showLike(entities[0], layersOff, *source);
    OdString free = name;
    for (int i = 2; drawing.getBlockTable()->has(free); ++i) free = formatText(L"%s_%d", name, i);
    OdDbObjectId block;
    if (const OdResult result = insertDesign(drawing, block, free, *source)) return result;
    for (OdDbObjectId entity : entities) {
      const auto underlay = open<OdDbUnderlayReference>(entity, OdDb::kForWrite, kOpenOnLockedLayer);
      auto reference = std::make_unique<OdDbBlockReference>(underlay->position(), block);
      reference->setPropertiesFrom(underlay.get());
      reference->setNormal(underlay->normal());
      reference->setPosition(underlay->position());
      reference->setRotation(underlay->rotation());
      reference->setScaleFactors(underlay->scaleFactors());
      underlay->handOverTo(std::move(reference), false);
      clipLike(*underlay, *open<OdDbBlockReference>(entity, OdDb::kForWrite, kOpenOnLockedLayer));
    }
  }
  return open<OdDbObject>(id, OdDb::kForWrite)->erase();
}
