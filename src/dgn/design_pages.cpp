/*
 * Replaces the underlays of a design file with references to a block made from it.
 * bindDesignUnderlay finds the underlays, converts the file to a temporary drawing, adapts its
 * dashes and has insertDesign copy it in under free names. Then each underlay gives way to a block
 * reference with the same placement and clipping, and finally the definition is erased. The checks
 * that can refuse the job come before the first change to the drawing's blocks.
 */
#include "dgn/design_pages.h"

#include "blocks/block_reference.h"
#include "blocks/spatial_filter.h"
#include "core/missing_files.h"
#include "core/real_path.h"
#include "core/units.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/followed_files.h"
#include "database/symbol_tables.h"
#include "dgn/convert.h"
#include "images/underlay_definition.h"
#include "images/underlay_reference.h"

double designUnitsHere(const DesignFile& file, bool masterUnits) {
  // An unknown unit counts as 1. With 12 inches to a foot and masterUnits false, the result is the
  // conversion of an inch times 12.
  const int unit = dgnUnit(masterUnits ? file.masterUnit : file.subUnit);
  return (unit ? kvedGetUnitsConversion(unit) : 1) * (masterUnits ? 1 : file.subsPerMaster);
}

// The block shows what the underlay showed.
static void clipLike(const OdDbUnderlayReference& underlay, OdDbBlockReference& reference) {
  OdGePoint2dArray outline = underlay.clipBoundary();
  if (outline.isEmpty()) return;
  // Two points are opposite corners of a rectangle: (0,0) and (4,3) become (0,0), (4,0), (4,3),
  // (0,3).
  if (outline.size() == 2) {
    const OdGePoint2d one = outline[0], other = outline[1];
    outline = {one, {other.x, one.y}, other, {one.x, other.y}};
  }
  OdDbSpatialFilter::Definition clip;
  clip.normal = underlay.normal(), clip.origin = underlay.position();
  const OdGeMatrix3d toWorld =
      OdGeMatrix3d::translation(clip.origin.asVector()) * OdGeMatrix3d::planeToWorld(clip.normal);
  // Uses the reference's transform, so its position, normal, rotation and scale must be final by
  // now.
  clip.worldToClip = toWorld.inverse(), clip.worldToBlock = reference.blockTransform().inverse();
  for (const OdGePoint2d& corner : outline)
    clip.points.append((clip.worldToClip * underlay.transform() * OdGePoint3d(corner)).convert2d());
  auto filter = std::make_unique<OdDbSpatialFilter>();
  filter->setDefinition(clip, underlay.isClipped());
  filter->setFilterInverted(underlay.isClipInverted());
  setSpatialFilter(reference, std::move(filter));
}

// A block's dashes don't grow with it, as those of the underlay did.
static void scaleDashes(OdDbDatabase& drawing, double factor) {
  for (OdDbObjectId owner : drawing.getBlockTable()->newIterator())
    for (OdDbObjectId id : open<OdDbBlockTableRecord>(owner)->newIterator())
      if (const auto entity = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer))
        entity->setLinetypeScale(entity->linetypeScale() * factor);
}

OdResult insertDesign(OdDbDatabase& drawing, OdDbObjectId& block, const OdString& name, OdDbDatabase& design) {
  const auto blocks = drawing.getBlockTable(), cells = design.getBlockTable();
  // Names are collected first, so that the block table isn't changed while it is being iterated.
  std::vector<std::pair<OdDbObjectId, OdString>> taken;
  for (OdDbObjectId id : cells->newIterator()) {
    const auto cell = open<OdDbBlockTableRecord>(id);
    if (!cell->isLayout() && blocks->has(cell->getName())) taken.emplace_back(id, cell->getName());
  }
  for (const auto& [id, own] : taken) {
    OdString free = own;
    // The name must be free in both drawings: if both have Door and the design also has Door_2,
    // its Door becomes Door_3.
    for (int i = 2; blocks->has(free) || cells->has(free); ++i) free = formatText(L"%s_%d", own, i);
    open<OdDbBlockTableRecord>(id, OdDb::kForWrite)->setName(free);
  }
  return drawing.insert(block, name, design);
}

OdResult bindDesignUnderlay(OdDbObjectId id, const OdString& name) {
  OdDbDatabase& drawing = *id.database();
  OdString path;
  if (const auto definition = open<OdDbUnderlayDefinition>(id))
    path = definition->foundFile(), noteRead(realPath(path), workOf(drawing));
  if (drawing.getBlockTable()->has(name)) return eDuplicateKey;
  OdDbObjectIdArray underlays;
  for (OdDbObjectId owner : drawing.getBlockTable()->newIterator()) {
    for (OdDbObjectId entity : open<OdDbBlockTableRecord>(owner)->newIterator()) {
      const auto underlay = open<OdDbUnderlayReference>(entity);
      if (underlay && underlay->definitionId() == id) underlays.append(entity);
    }
  }
  DgnLeftOut leftOut;
  const auto source = drawingFromDgn(path, {}, nullptr, leftOut);
  if (!source) return eInvalidInput;
  // All references share one block, so the first underlay's scale decides for all of them.
  // Dividing by ltscale cancels the drawing's own factor: scale 50 with ltscale 10 gives 5. The
  // sign is dropped because a mirrored underlay has a negative scale.
  if (!underlays.isEmpty())
    scaleDashes(*source, std::abs(open<OdDbUnderlayReference>(underlays[0])->scaleFactors().sx) / drawing.ltscale());
  OdDbObjectId block;
  if (const OdResult result = insertDesign(drawing, block, name, *source)) return result;
  for (OdDbObjectId entity : underlays) {
    const auto underlay = open<OdDbUnderlayReference>(entity, OdDb::kForWrite, kOpenOnLockedLayer);
    auto reference = std::make_unique<OdDbBlockReference>(underlay->position(), block);
    reference->setPropertiesFrom(underlay.get());
    reference->setNormal(underlay->normal()), reference->setPosition(underlay->position());
    reference->setRotation(underlay->rotation()), reference->setScaleFactors(underlay->scaleFactors());
    // The reference takes over the underlay's id, which is why the next line can open the same id
    // as a block reference while still reading the clipping from the underlay.
    underlay->handOverTo(std::move(reference), false);
    clipLike(*underlay, *open<OdDbBlockReference>(entity, OdDb::kForWrite, kOpenOnLockedLayer));
  }
  // Comes last, when the underlays that used the definition have been replaced.
  return open<OdDbObject>(id, OdDb::kForWrite)->erase();
}
