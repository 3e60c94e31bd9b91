#pragma once
#include "database/files/dwg_objects.h"

class OdDbDatabase;
struct DwgSource;

// The header variables in the fixed order of .dwg files. `settings` contains them as a DXF header does.
BitOutput dwgHeader(const OdDbDatabase& database, const DwgIndex& drawing, const BufferedObject& settings,
                    uint64_t handleSeed);

// References in the header that are needed to read the file.
struct DwgHeaderReferences {
  uint64_t modelSpace = 0, paperSpace = 0, namedObjects = 0, byLayer = 0, byBlock = 0, continuous = 0, handleSeed = 0;
  std::map<std::string, double> numbers;  // all variables by name, unused ones by their position
};
DwgHeaderReferences readDwgHeader(DwgSource& source);  // also adds the variables as groups
