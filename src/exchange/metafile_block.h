#pragma once
#include "core/text.h"
#include "database/id.h"
#include "geometry/point.h"
#include "services/system.h"

// Imports the lines, areas and texts of a Windows metafile or clipboard file as a new block, sized to the current view.
// If nothing can be converted, prints a message and returns null.
OdDbObjectId makeMetafileBlock(const OdString& path);

struct CLmWmfHandler : CLmUnknown {  // service for other modules, which also inserts a reference into the current space
  virtual OdDbObjectId insertMetafile(const OdString& path, const OdGePoint3d& position) = 0;
};
