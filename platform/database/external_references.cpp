// Blocks that show another drawing.
#include "database/block_record.h"
#include "database/drawing_state.h"

OdDbDatabase* OdDbBlockTableRecord::xrefDatabase() const {
  if (!database()) return nullptr;
  const auto& references = database()->state().references;
  auto at = references.find(objectId());
  return at == references.end() ? nullptr : at->second.get();
}

OdDb::XrefStatus OdDbBlockTableRecord::xrefStatus() const {
  if (!isFromExternalReference()) return OdDb::kXrfNotAnXref;
  if (xrefDatabase()) return OdDb::kXrfResolved;
  return isUnloaded() ? OdDb::kXrfUnloaded : OdDb::kXrfFileNotFound;
}
