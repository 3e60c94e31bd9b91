#pragma once
#include "database/files/dwg_objects.h"

class OdDbDatabase;
struct DwgSource;

// The header variables in the fixed order of .dwg files. `settings` contains them as a DXF header does.
BitOutput dwgHeader(const OdDbDatabase& database, const DwgIndex& drawing, const BufferedObject& settings,
                    uint64_t handleSeed);

// What a file's header says about its structure.
struct DwgHeaderReferences {
  uint64_t modelSpace = 0, paperSpace = 0, namedObjects = 0, byLayer = 0, byBlock = 0, continuous = 0, handleSeed = 0;
  std::map<std::string, double> numbers;  // all variables by name; those without one by their order
};
DwgHeaderReferences readDwgHeader(DwgSource& source);  // also adds the variables as groups
