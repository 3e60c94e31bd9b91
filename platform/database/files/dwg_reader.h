// Reads the values of an object as DXF groups, for the functions that describe classes (dwg_classes.h).
#pragma once
#include "database/files/dwg_source.h"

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

  void color(int group);
  void colorValue(int group);
  void text(int group = 0);
  void longText(int group) { text(group); }
  void name(int group);
  void nameOfRecord(int group);
  void softOwner(int group = 0) { reference(group); }
  void hardOwner(int group = 0) { reference(group); }
  void softPointer(int group = 0) { reference(group); }
  void hardPointer(int group = 0) { reference(group); }

  // Damaged data end a loop.
  class Times {
   public:
    Times(DwgReader& reader, int64_t count) : reader_(reader), count_(count) { ++reader.loops_; }
    Times(const Times&) = delete;
    ~Times() { --reader_.loops_; }
    struct End {};
    struct Iterator {
      const Times& all;
      int at;
      int operator*() const { return at; }
      void operator++() { ++at; }
      bool operator==(End) const { return at >= all.count_ || all.reader_.source.isOverrun(); }
    };
    Iterator begin() const { return {*this, 0}; }
    End end() const { return {}; }

   private:
    DwgReader& reader_;
    const int64_t count_;
  };
  Times times(int count) { return {*this, count}; }
  Times list(int /*item*/, int group = 0) { return {*this, int32(group)}; }
  Times shortList(int /*item*/, int group = 0) { return {*this, int16(group)}; }

  void later(auto fields) {
    const size_t first = source.groups.items.size();
    fields();
    hold(first);
  }
  void held();

 private:
  int64_t whole(int group, int64_t value) {
    if (group) source.groups.integer(group, value);
    return value;
  }
  double realOf(int group, double value) {
    if (group) source.groups.real(group, value);
    return value;
  }
  void reference(int group);
  void hold(size_t first);

  const size_t start_;  // behind the marker
  bool hasUsualMarker_;
  int loops_ = 0;
  std::vector<DxfItem> held_;
};
