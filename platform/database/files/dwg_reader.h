// Decodes the values of an object in a .dwg file as DXF groups. Used by the descriptions of classes (dwg_classes.h).
#pragma once
#include "database/files/dwg_source.h"

// Whether DXF stores null references, as in lists of a fixed length.
enum DwgNull { kNoNull, kWithNull };

// Has the methods that the descriptions (templates with a parameter f) call, so that one
// description can serve for reading and writing. Parameters without a name, such as default
// values, have no effect when reading. Group 0 means that a value is read and returned but adds no
// group.
class DwgReader {
 public:
  // `marker`: default subclass, used unless the description starts with subclass().
  DwgReader(DwgSource& source, std::string_view marker);
  // Appends what later() has held back, so the source must outlive the reader.
  ~DwgReader() { held(); }
  DwgSource& source;

  bool since(OdDb::DwgVersion version) const { return source.since(version); }
  void subclass(std::string_view name);
  void part(int) {}
  void embeddedObject() { source.groups.text(101, "Embedded Object"); }
  void inOrder() {}

  bool bit(int group = 0, bool = false) { return whole(group, source.data.bit()); }
  int twoBits(int group = 0, int = 0) { return int(whole(group, source.data.bits(2))); }
  int byte(int group = 0, int = 0) { return int(whole(group, source.data.byte())); }
  int int16(int group = 0, int = 0) { return int(whole(group, source.data.shortInt16())); }
  int int32(int group = 0, int = 0) { return int(whole(group, source.data.shortInt32())); }
  // The cast restores the sign: 0xFFFF becomes -1.
  int plainInt16(int group = 0, int = 0) { return int(whole(group, int16_t(source.data.int16()))); }
  bool flag(int group, int bit, bool isNot = false);
  // Adds no group, unlike flag(); the caller has to use the result.
  bool isSet(int /*group*/) { return source.data.bit(); }
  void constant(int group, int64_t value) { source.groups.integer(group, value); }
  void constant(int group, std::string_view text) { source.groups.text(group, text); }
  void unlessZero();

  double real(int group = 0, double = 0) { return realOf(group, source.data.shortReal()); }
  double plainReal(int group = 0, double = 0) { return realOf(group, source.data.real()); }
  // Angles are stored in radians and become degrees: pi / 2 gives 90.
  double angle(int group) { return realOf(group, source.data.shortReal() / (OdaPI / 180)); }
  void thickness(int group);
  void direction(int group);
  void point(int group = 0);
  void point2d(int group = 0);
  void point2d(int group, double height);
  void plainPoint(int group = 0);
  // Adds no group. The result can be passed to point2d(), which takes the height as its third
  // coordinate.
  double height(int) { return source.data.shortReal(); }
  void elevation(int group);

  void color(int group, int = 0);
  void dimensionColor(int group) { color(group); }
  // For an unwanted group, the call is still made with 0, so that source.color() gets the stream
  // in either case.
  void newColor(int group, int = 0) { source.color(isWanted(group) ? group : 0, source.data); }
  void colorValue(int group, int = 0);
  void text(int group = 0);
  void longText(int group, int = 0) { text(group); }
  void bytes(int group, int count);
  void name(int group);
  void nameOfRecord(int group);
  void softOwner(int group = 0, DwgNull null = kNoNull) { reference(group, null); }
  void hardOwner(int group = 0, DwgNull null = kNoNull) { reference(group, null); }
  void softPointer(int group = 0, DwgNull null = kNoNull) { reference(group, null); }
  void hardPointer(int group = 0, DwgNull null = kNoNull) { reference(group, null); }

  int count(int group = 0) { return int32(group); }
  int shortCount(int group = 0) { return int16(group); }
  int countOf(int /*item*/, int group = 0) { return int32(group); }
  int shortCountOf(int /*item*/, int group = 0) { return int16(group); }
  bool has(int /*item*/) { return bit(); }
  // Counts left down while looping: 2 gives true twice, then false. A count that is zero or
  // negative ends at once.
  bool more(int& left) const { return left > 0 && left-- && !source.isOverrun(); }  // also ends at damaged data

  // The closing bracket gets the next group number: a mark in group 300 is closed by "}" in 301.
  void enclosed(int group, std::string_view mark, auto fields) {
    constant(group, mark), fields(), constant(group + 1, "}");
  }
  // The fields are read now, at their position in the stream; just their groups are moved out of
  // the list. The place must be from 0 to 5, the size of held_.
  void later(auto fields, int place = 0) {
    const size_t first = source.groups.items.size();
    fields();
    hold(first, place);
  }
  void held();
  // Reads the fields and removes their groups again. The stream stays behind the fields, so the
  // next value is read correctly.
  void drop(auto fields) {
    const size_t first = source.groups.items.size();
    fields();
    source.groups.items.resize(first);
  }

 private:
  // Groups marked onlyInDwg are added only if the source asks for everything.
  bool isWanted(int group) const { return group && (group != onlyInDwg || source.hasAll); }
  // Returns the value even if it adds no group, since descriptions use it for counts and
  // conditions.
  int64_t whole(int group, int64_t value) {
    if (isWanted(group)) source.groups.integer(group, value);
    return value;
  }
  double realOf(int group, double value) {
    if (isWanted(group)) source.groups.real(group, value);
    return value;
  }
  void reference(int group, DwgNull null);
  void hold(size_t first, int place);

  const size_t start_;  // index after the subclass marker
  // True until the first subclass(), which may then replace the default marker.
  bool hasUsualMarker_;
  std::array<std::vector<DxfItem>, 6> held_;  // groups of later(), by their number
};
