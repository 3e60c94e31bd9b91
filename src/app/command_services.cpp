#include "app/command_services.h"

#include "annotation/annotative.h"
#include "core/units.h"
#include "database/block_record.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "entities/entity.h"

OdDbObjectId appendEntityToCurrentSpace(std::unique_ptr<OdDbEntity> entity, OdDbDatabase* database) {
  return lmutads::postToDb(std::move(entity), {}, database);
}

double scaleInDrawing(OdDbObjectId id) {
  if (getObjectIdAnnotative(id)) return modelPerPaper(*curDatabase());
  const auto block = open<OdDbBlockTableRecord>(id);
  const double factor = block ? kvedGetUnitsConversion(block->blockInsertUnits()) : 1;
  return factor > 0 ? factor : 1;
}
