// The table that maps DXF groups to the fixed order of values in standard .dwg files, with one row for each class.
//
// Its field lists consist of entries "group:encoding", for instance "40:BD":
//   B bit, RC byte, BS BL integer and BD real in compressed form, RD plain real, 2RD 3BD points, BT thickness,
//   BE direction, CMC colour, CV colour as a number that DXF has, too, T text, LT long text in several groups,
//   H2 soft owner, H3 hard owner, H4 soft pointer, H5 hard pointer
//   10z         only the Z coordinate
//   70b         the second group with that number
//   >93         ends the list: all groups after 93 follow in their order, in the encoding that belongs to their number.
//               The words after it are exceptions; 70:- leaves these groups out
//   50:A        an angle that DXF has in degrees
//   2:HN 7:HN   the block or text style of that name
//   1:S         a text, unless it only marks a part like SectionTypeSettings
//   41:BD=1     default for a missing group
//   :B          always 0
//   @AcDbLayout the following groups are from that subclass
//   2010+40:BD  exists since version 2010
//   2004-6:T    existed only before version 2004
//   2010+( … )  all of these fields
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

// What a word in the table stands for. Mistakes are errors.
template <class T>
T valueInDwgLayouts(std::span<const std::pair<std::string_view, T>> known, std::string_view word) {
  const auto at = std::ranges::find(known, word, &std::pair<std::string_view, T>::first);
  if (at == known.end()) throw OdError(eInvalidInput);
  return at->second;
}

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

// The versions that have a field, from the marks at its beginning.
struct FieldVersions {
  int first = 0, end = INT_MAX;
  bool has(OdDb::DwgVersion version) const { return first <= version && version < end; }
};
FieldVersions takeVersions(std::string_view& field);  // removes the marks

class DwgReader;
class DwgWriter;

// What an object consists of: a function for both directions (dwg_classes.h), or a list of fields for writing.
struct DwgDescription {
  constexpr DwgDescription(std::string_view fields) : fields(fields) {}
  constexpr DwgDescription(const char* fields) : fields(fields) {}
  DwgDescription(const std::string& fields) : fields(fields) {}
  constexpr DwgDescription(void (*read)(DwgReader&), void (*write)(DwgWriter&)) : read(read), write(write) {}
  std::string_view fields;
  void (*read)(DwgReader&) = nullptr;
  void (*write)(DwgWriter&) = nullptr;
};

struct DwgClassLayout {
  std::string_view type, className;  // className: if several classes share the type
  int number;                        // fixed type number; 0 if the class is listed in the file
  DwgDescription description;
  void (*others)(DwgObject&) = nullptr;  // writes what `fields` can't express, after the fields
  FieldVersions versions{};              // that have this class
};
// Objects of other types are lists of groups as in DXF files, in classes with this prefix: other programs then don't
// take them for objects of their own, and keep them as proxies.
bool hasDwgLayout(std::string_view type, OdDb::DwgVersion version);
constexpr std::string_view listedClass = "TARN$";

// Separate lists, since unknown entities may have the same type name as a table.
std::span<const DwgClassLayout> dwgClassLayouts(bool ofEntities);

void writeFields(DwgObject& object, const DwgClassLayout& row);
void writeFields(DwgObject& object, std::string_view fields);
void writeFields(DwgObject& object, std::string_view fields, std::span<const DxfItem> items);  // some of its groups
// Groups in their order, as > does. `exceptions` are fields without `=`.
void writeInOrder(DwgObject& object, std::span<const DxfItem> items, std::string_view exceptions = {});
void writeDwgName(DwgObject& object, std::string_view name);  // of a record
void writeDwgColorValue(DwgObject& object, int64_t value);

// An entity inside another one, without a handle of its own.
void writeEmbeddedEntity(DwgObject& object, const BufferedObject& entity);

// Special cases that fields can't express.
void writeDwgHeld(DwgObject&, const std::vector<uint64_t>& held);
