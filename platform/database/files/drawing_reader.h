// A whole drawing from the object stream of a file.
#pragma once
#include "database/files/file_filer.h"

// Into an empty database, which gets what the file lacks. Handles are kept. With any result but eOk the database holds
// a part of the drawing and is only good to be thrown away; the problem tells where the file is damaged.
struct ReadDrawing {
  OdResult result = eOk;
  OdString problem;
  OdDb::DwgVersion version = OdDb::k2018;  // of a DXF file
};
ReadDrawing readDrawing(OdDbDatabase& database, GroupInput& input, bool isDxf);
