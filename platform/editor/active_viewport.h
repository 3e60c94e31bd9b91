// The viewport at work, be it one of the Model tab or of a sheet: both have a view() and settings().
#pragma once
#include "database/database.h"
#include "database/styles/view_records.h"
#include "entities/viewport.h"

// False when there is none.
template <class Use>
bool withActiveViewport(OdDb::OpenMode mode, Use use) {
  OdDbDatabase* database = workingDatabase();
  const OdDbObjectId id = database ? database->activeViewportId() : OdDbObjectId();
  if (auto record = open<OdDbViewportTableRecord>(id, mode)) return use(*record), true;
  if (auto viewport = open<OdDbViewport>(id, mode, kOpenOnLockedLayer)) return use(*viewport), true;
  return false;
}
