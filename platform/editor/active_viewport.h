// Viewports, be they of the Model tab or of a sheet: both have a view() and settings().
#pragma once
#include "database/database.h"
#include "database/styles/view_records.h"
#include "entities/viewport.h"

// False when there is none.
template <class Use>
bool withViewport(OdDbObjectId id, OdDb::OpenMode mode, Use use) {
  if (auto record = open<OdDbViewportTableRecord>(id, mode)) return use(*record), true;
  if (auto viewport = open<OdDbViewport>(id, mode, kOpenOnLockedLayer)) return use(*viewport), true;
  return false;
}

template <class Use>
bool withActiveViewport(OdDb::OpenMode mode, Use use) {
  OdDbDatabase* database = workingDatabase();
  return withViewport(database ? database->activeViewportId() : OdDbObjectId(), mode, use);
}

// What the screen shows of the current sheet: as much as was zoomed to, or the viewport that is maximized.
ViewValues sheetOnScreen();
OdDbObjectIdArray viewportsOnScreen();  // of the current tab; of a sheet, the one that shows the sheet comes first
