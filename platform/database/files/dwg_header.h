#pragma once
#include "database/files/dwg_objects.h"

class OdDbDatabase;

// The header variables in the fixed order of .dwg files. `settings` contains them as a DXF header does.
BitOutput dwgHeader(const OdDbDatabase& database, const DwgIndex& drawing, const BufferedObject& settings,
                    uint64_t handleSeed);
