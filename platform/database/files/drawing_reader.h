// Reads a whole drawing from the group stream of a file.
#pragma once
#include "database/files/file_filer.h"

// Reads into an empty database and adds missing standard objects. Handles are preserved. For a damaged file, `problem`
// describes what was skipped; the result is eInvalidInput only if nothing could be read.
struct ReadDrawing {
  OdResult result = eOk;
  OdString problem;
  OdDb::DwgVersion version = OdDb::k2018;  // only for DXF files
  OdString codePage;                       // the same
};
OdDb::DwgVersion versionOfMark(std::string_view mark);  // of a version mark like "AC1015"
ReadDrawing readDrawing(OdDbDatabase& database, GroupInput& input);
