// The classes of standard .dwg files, with the functions that read and write their objects (dwg_classes.h).
#pragma once
#include <climits>

#include "database/filer.h"
#include "database/files/original_file.h"
#include "database/upcalls.h"

// The versions that have a class.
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

  // Other programs store newer classes in older files, too. `known`: those that the replaced file lists.
  bool isIn(OdDb::DwgVersion version, const DwgClassNames& known) const {
    return versions.has(version) || (write && version < versions.first && known.contains(type));
  }
};
// Objects of other types are lists of groups as in DXF files, in classes with this prefix: other programs then don't
// take them for objects of their own, and keep them as proxies.
bool isDwgClass(std::string_view type, OdDb::DwgVersion version, const DwgClassNames& known);
constexpr std::string_view listedClass = "TARN$";

// Separate lists, since unknown entities may have the same type name as a table.
std::span<const DwgClass> dwgClasses(bool ofEntities);

// Entities, or other objects, that such files can store, by DXF name. `known`: those that the replaced file lists.
IsTypeHeld typesOfDwg(OdDb::DwgVersion version, bool ofEntities, const DwgClassNames& known);
// The number of a row's type. 0: the file lists its class.
int dwgTypeNumber(std::string_view type, int number, OdDb::DwgVersion version);
