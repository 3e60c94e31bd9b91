// Access to viewports regardless of their class: the tiled viewports of the Model tab and the viewports of a sheet both
// have view() and settings().
#pragma once
#include "database/database.h"
#include "database/styles/view_records.h"
#include "entities/viewport.h"

// Calls `use` with the opened viewport. Returns false if there is no such viewport.
template <class Use>
bool withViewport(OdDbObjectId id, OdDb::OpenMode mode, Use use) {
  if (auto record = open<OdDbViewportTableRecord>(id, mode)) {
    use(*record);
    return true;
  }
  if (auto viewport = open<OdDbViewport>(id, mode, kOpenOnLockedLayer)) {
    use(*viewport);
    return true;
  }
  return false;
}

template <class Use>
bool withActiveViewport(OdDb::OpenMode mode, Use use) {
  OdDbDatabase* database = workingDatabase();
  return withViewport(database ? database->activeViewportId() : OdDbObjectId(), mode, use);
}

// View of the current sheet on the screen: the zoomed area, or the viewport that is maximized.
ViewValues layoutOnScreen();
// Viewports of the current tab; on a sheet, the one that shows the sheet itself comes first.
OdDbObjectIdArray viewportsOnScreen();
