// The classes of standard .dwg files, with the functions that read and write their objects (dwg_classes.h).
#pragma once
#include <climits>

#include "database/filer.h"
#include "database/files/original_file.h"
#include "database/upcalls.h"

// The range of file versions that support a class.
struct ClassVersions {
  int first = 0, end = INT_MAX;
  bool has(OdDb::DwgVersion version) const { return first <= version && version < end; }
};

class DwgReader;
class DwgWriter;

struct DwgClass {
  std::string_view type, className;  // className: if several classes share the type
  int number;                        // fixed type number; 0 if the class is listed in the file
  void (*read)(DwgReader&);
  void (*write)(DwgWriter&);
  ClassVersions versions{};

  // Other programs also store newer classes in older files. `known`: classes listed in the original file.
  bool isIn(OdDb::DwgVersion version, const DwgClassNames& known) const {
    return versions.has(version) || (write && version < versions.first && known.contains(type));
  }
};
// Objects of other types are stored as lists of DXF groups. Their class names get this prefix, so that other programs
// keep them as proxies and don't try to decode them.
bool isDwgClass(std::string_view type, OdDb::DwgVersion version, const DwgClassNames& known);
constexpr std::string_view listedClass = "TARN$";

// Separate lists, since unknown entities may have the same type name as a table.
std::span<const DwgClass> dwgClasses(bool ofEntities);

// The DXF names of all entities, or of all other objects, that the version can store. `known`: see DwgClass::isIn.
IsTypeHeld typesOfDwg(OdDb::DwgVersion version, bool ofEntities, const DwgClassNames& known);
// The fixed type number in that version; 0 if the file has to list the class.
int dwgTypeNumber(std::string_view type, int number, OdDb::DwgVersion version);
