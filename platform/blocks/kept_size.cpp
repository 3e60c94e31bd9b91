// Insertions whose contents come in another unit.
#include "blocks/block_reference.h"
#include "blocks/spatial_filter.h"
#include "database/changed_unit.h"

static const bool keepTheirSize = [] {
  keepInsertionSize = [](OdDbObjectId id, double enlargement, const OdGeVector3d& fromBase) {
    const auto insertion = open<OdDbBlockReference>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!insertion) return;
    insertion->setPosition(insertion->position() + insertion->blockTransform() * fromBase);
    const OdGeScale3d now = insertion->scaleFactors();
    insertion->setScaleFactors({now.sx / enlargement, now.sy / enlargement, now.sz / enlargement});
    const auto filter = open<OdDbSpatialFilter>(spatialFilterOf(*insertion), OdDb::kForWrite);
    if (!filter) return;
    OdDbSpatialFilter::Definition clip = filter->definition();
    clip.worldToBlock = OdGeMatrix3d::scaling(enlargement) * clip.worldToBlock;
    filter->setDefinition(clip, filter->isEnabled());
  };
  return true;
}();
