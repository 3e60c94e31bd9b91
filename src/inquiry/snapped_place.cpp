#include "inquiry/snapped_place.h"

#include "blocks/block_reference.h"
#include "core/translation.h"
#include "core/units.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/insertion_units.h"
#include "editor/output.h"
#include "editor/snap.h"
#include "entities/viewport.h"

void SnappedPlace::take() {
  OsnapPointRef snap;
  const bool isNested = kvedOsnapPointRef(snap) && !snap.paths.isEmpty() && snap.paths.first().size() > 1;
  const OdDbObjectId id = isNested ? snap.paths.first().first() : OdDbObjectId();
  id_ = isFirst_ || id == id_ ? id : OdDbObjectId();
  isFirst_ = false;
  last_ = snap.point;
}

OdDbObjectId SnappedPlace::block() const {
  const auto reference = open<OdDbBlockReference>(id_);
  return reference ? reference->blockTableRecord() : id_ ? id_.database()->getModelSpaceId() : OdDbObjectId();
}

int SnappedPlace::unit() const {
  const auto record = open<OdDbBlockTableRecord>(block());
  return !record ? OdDb::kUnitsUndefined : record->isLayout() ? id_.database()->insunits() : record->blockInsertUnits();
}

OdGeMatrix3d SnappedPlace::toDrawing() const {
  if (const auto viewport = open<OdDbViewport>(id_)) return viewport->modelToPaper();
  const auto reference = open<OdDbBlockReference>(id_);
  return reference ? reference->blockTransform() : OdGeMatrix3d();
}

double SnappedPlace::modelFactor() const {
  const auto viewport = open<OdDbViewport>(id_);
  return viewport ? 1 / viewport->customScale() : 1;
}

void reportModelUnits(const SnappedPlace& place) {
  if (place.modelFactor() == 1) return;
  kvutPrintf(Text{0, L"\nMeasured in model space (units: %s)."},
             translatedCaption(kvedGetUnitsValueString(place.unit())));
}
