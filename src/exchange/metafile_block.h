#pragma once
#include "core/text.h"
#include "database/id.h"
#include "geometry/point.h"
#include "services/system.h"

// A Windows metafile or clipboard file as a new block: its lines, areas and texts, as large as the current view. Null
// when nothing of it can be converted, which the user is told.
OdDbObjectId makeMetafileBlock(const OdString& path);

struct CLmWmfHandler : CLmUnknown {  // the same for other modules, with a reference in the current space
  virtual OdDbObjectId insertMetafile(const OdString& path, const OdGePoint3d& position) = 0;
};
