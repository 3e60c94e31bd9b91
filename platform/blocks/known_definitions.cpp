#include "blocks/known_definitions.h"

#include "core/translation.h"
#include "database/block_record.h"
#include "database/database.h"
#include "entities/spatial_index.h"

static bool isSame(const OdDbBlockTableRecord& one, const OdDbBlockTableRecord& other) {
  if (one.entityCount() != other.entityCount()) return false;
  const OdGeExtents3d a = extentsOf(one.objectId()), b = extentsOf(other.objectId());
  if (!a.isValid() || !b.isValid()) return a.isValid() == b.isValid();
  const OdGeTol tolerance(1e-6 * (1 + a.minPoint.distanceTo(a.maxPoint)));
  return a.minPoint.isEqualTo(b.minPoint, tolerance) && a.maxPoint.isEqualTo(b.maxPoint, tolerance);
}

void tellOtherDefinitions(const OdDbDatabase& source, const OdDbDatabase& drawing) {
  for (OdDbObjectId id : source.getBlockTable()->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(id);
    const bool isNamed = !block->isLayout() && !block->isAnonymous() && !block->isDependent();
    const bool isArrow = block->getName().starts_with(L'_');
    if (!isNamed || isArrow || block->isFromExternalReference() || block->getBlockReferenceIds().isEmpty()) continue;
    const auto known = open<OdDbBlockTableRecord>(drawing.getBlockTable()->getAt(block->getName()));
    if (known && !isSame(*block, *known))
      kvutPrintf(Text{7113052, L"\nDuplicate definition of block \"%s\" ignored."}, block->getName());
  }
}
