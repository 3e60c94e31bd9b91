// The classes of standard .dwg files, with the functions that read and write their objects (dwg_classes.h).
#pragma once
#include <climits>

#include "database/files/dwg_objects.h"

// Writes an object's colour (entities have another encoding). Version 2004 uses the true colour unless it is negative.
// `names`: bits for texts that follow.
void writeDwgColor(BitOutput& data, const DwgIndex& drawing, int64_t index, int64_t exact = -1, unsigned names = 0);
// The same in the form of version 2004 for classes that have it in older files, too.
void writeNewDwgColor(BitOutput& data, int64_t index, int64_t exact, unsigned names = 0);
// DXF: distance of a colour's group from those of its exact value and of its name in a colour book
constexpr int exactColorGroup = 358, colorNameGroup = 368;
constexpr int64_t exactColor(int64_t rgb) { return int32_t(0xC2000000 | uint32_t(rgb & 0xFFFFFF)); }

// An object while it is being encoded.
struct DwgObject : DwgStreams {
  DwgObject(const DwgIndex& drawing, const BufferedObject& from) : DwgStreams(drawing), from(from) {}
  const BufferedObject& from;

  void reference(int code, uint64_t handle) { references.handle(code, drawing.isHeld(handle) ? handle : 0); }
  void point2d(const DxfItem& item) {
    data.real(item.real[0]);
    data.real(item.real[1]);
  }
  void color(int64_t index, int64_t exact = -1, std::string_view name = {});
  // Version R14 has no short forms of these.
  void thickness(double value) { drawing.since(OdDb::k2000) ? data.thickness(value) : data.shortReal(value); }
  void direction(const double* axes) { drawing.since(OdDb::k2000) ? data.direction(axes) : data.shortPoint(axes); }
};

// The versions that have a class.
struct ClassVersions {
  int first = 0, end = INT_MAX;
  bool has(OdDb::DwgVersion version) const { return first <= version && version < end; }
};

class DwgReader;
class DwgWriter;

struct DwgDescription {
  void (*read)(DwgReader&);
  void (*write)(DwgWriter&);
};

struct DwgClassLayout {
  std::string_view type, className;  // className: if several classes share the type
  int number;                        // fixed type number; 0 if the class is listed in the file
  DwgDescription description;
  ClassVersions versions{};

  // Other programs store newer classes in older files, too. `known`: those that the replaced file lists.
  bool isIn(OdDb::DwgVersion version, const DwgClassNames& known) const {
    return versions.has(version) || (description.write && version < versions.first && known.contains(type));
  }
};
// Objects of other types are lists of groups as in DXF files, in classes with this prefix: other programs then don't
// take them for objects of their own, and keep them as proxies.
bool hasDwgLayout(std::string_view type, OdDb::DwgVersion version, const DwgClassNames& known);
constexpr std::string_view listedClass = "TARN$";

// Separate lists, since unknown entities may have the same type name as a table.
std::span<const DwgClassLayout> dwgClassLayouts(bool ofEntities);

void writeValues(DwgObject& object, const DwgClassLayout& row);
void writeDwgName(DwgObject& object, std::string_view name);  // of a record
void writeDwgColorValue(DwgObject& object, int64_t value);

// An entity inside another one, without a handle of its own.
void writeEmbeddedEntity(DwgObject& object, const BufferedObject& entity);

void writeDwgHeld(DwgObject&, const std::vector<uint64_t>& held);
