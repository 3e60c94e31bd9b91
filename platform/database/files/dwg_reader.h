// Reads the values of an object as DXF groups, for the functions that describe classes (dwg_classes.h).
#pragma once
#include "database/files/dwg_source.h"

// Whether DXF has a group for a reference to nothing: in lists that have a fixed length.
enum DwgNull { kNoNull, kWithNull };

class DwgReader {
 public:
  // `marker`: of the class, unless its description begins with another one.
  DwgReader(DwgSource& source, std::string_view marker);
  ~DwgReader() { held(); }
  DwgSource& source;

  bool since(OdDb::DwgVersion version) const { return source.since(version); }
  void subclass(std::string_view name);

  bool bit(int group = 0, bool = false) { return whole(group, source.data.bit()); }
  int byte(int group = 0, int = 0) { return int(whole(group, source.data.byte())); }
  int int16(int group = 0, int = 0) { return int(whole(group, source.data.shortInt16())); }
  int int32(int group = 0, int = 0) { return int(whole(group, source.data.shortInt32())); }
  int plainInt16(int group = 0, int = 0) { return int(whole(group, int16_t(source.data.int16()))); }
  int plainInt32(int group = 0, int = 0) { return int(whole(group, int32_t(source.data.int32()))); }
  bool flag(int group, int bit, bool isNot = false);
  void constant(int group, int64_t value) { source.groups.integer(group, value); }

  double real(int group = 0, double = 0) { return realOf(group, source.data.shortReal()); }
  double plainReal(int group = 0, double = 0) { return realOf(group, source.data.real()); }
  double angle(int group) { return realOf(group, source.data.shortReal() / (OdaPI / 180)); }
  void thickness(int group);
  void direction(int group);
  void point(int group = 0);
  void point2d(int group = 0);
  void point2d(int group, double height);
  void plainPoint(int group = 0);
  double height(int) { return source.data.shortReal(); }
  void elevation(int group);

  void color(int group, int = 0);
  void colorValue(int group);
  void text(int group = 0);
  void bytes(int group, int count);
  void longText(int group) { text(group); }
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
  bool more(int& left) const { return left > 0 && left-- && !source.isOverrun(); }  // damaged data end a loop

  void later(auto fields) {
    const size_t first = source.groups.items.size();
    fields();
    hold(first);
  }
  void held();
  void drop(auto fields) {
    const size_t first = source.groups.items.size();
    fields();
    source.groups.items.resize(first);
  }

 private:
  int64_t whole(int group, int64_t value) {
    if (group) source.groups.integer(group, value);
    return value;
  }
  double realOf(int group, double value) {
    if (group) source.groups.real(group, value);
    return value;
  }
  void reference(int group, DwgNull null);
  void hold(size_t first);

  const size_t start_;  // behind the marker
  bool hasUsualMarker_;
  std::vector<DxfItem> held_;
};
