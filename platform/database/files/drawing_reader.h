// A whole drawing from the object stream of a file.
#pragma once
#include "database/files/file_filer.h"

// Into an empty database, which gets what the file lacks. Handles are kept. A damaged file is read as far as it goes:
// the problem tells what was left out. Only one that holds nothing at all gives eInvalidInput.
struct ReadDrawing {
  OdResult result = eOk;
  OdString problem;
  OdDb::DwgVersion version = OdDb::k2018;  // of a DXF file
};
OdDb::DwgVersion versionOfMark(std::string_view mark);  // "AC1015"
ReadDrawing readDrawing(OdDbDatabase& database, GroupInput& input, bool isDxf);
