// Encodes the DXF groups of an object as its values in a .dwg file. Used by the descriptions of classes
// (dwg_classes.h).
#pragma once
#include "database/files/dwg_objects.h"
#include "database/files/dwg_reader.h"

class DwgWriter {
 public:
  explicit DwgWriter(DwgObject& object);
  DwgObject& object;

  bool since(OdDb::DwgVersion version) const { return object.drawing.since(version); }
  void subclass(std::string_view name);
  void part(int first);
  void embeddedObject();
  void inOrder() { isInOrder_ = true; }

  bool bit(int group = 0, bool usual = false);
  int twoBits(int group = 0, int usual = 0);
  int byte(int group = 0, int usual = 0);
  int int16(int group = 0, int usual = 0);
  int int32(int group = 0, int usual = 0);
  int plainInt16(int group = 0, int usual = 0);
  bool flag(int group, int bit, bool isNot = false);
  bool isSet(int group);  // writes a bit that states whether the value follows
  void constant(int group, int64_t) { next(group); }
  void constant(int group, std::string_view text);
  void unlessZero() {}

  double real(int group = 0, double usual = 0);
  double plainReal(int group = 0, double usual = 0);
  double angle(int group);
  void thickness(int group);
  void direction(int group);
  void point(int group = 0) { object.data.shortPoint(pointOf(group).data()); }
  void point2d(int group = 0);
  void point2d(int group, double /*height*/) { point2d(group); }
  void plainPoint(int group = 0);
  double height(int group);  // Z coordinate of the next point with that group code
  void elevation(int group) { object.data.shortReal(pointOf(group)[2]); }

  void color(int group, int usual = 0);
  void dimensionColor(int group);
  void newColor(int group, int usual = 0);
  void colorValue(int group, int usual = 0);
  void text(int group = 0) { object.text(textAt(group)); }
  void longText(int group, int first = 0) { object.text(longTextOf(group, first ? first : group + 2)); }
  void bytes(int group, int count);
  void name(int group);
  void nameOfRecord(int group);
  void softOwner(int group = 0, DwgNull = kNoNull) { reference(kSoftOwner, group); }
  void hardOwner(int group = 0, DwgNull = kNoNull) { reference(kHardOwner, group); }
  void softPointer(int group = 0, DwgNull = kNoNull) { reference(kSoftPointer, group); }
  void hardPointer(int group = 0, DwgNull = kNoNull) { reference(kHardPointer, group); }

  int count(int group = 0) { return writeCount(storedCount(group), &BitOutput::shortInt32); }
  int shortCount(int group = 0) { return writeCount(storedCount(group), &BitOutput::shortInt16); }
  int countOf(int item, int group = 0) { return writeCount(countItems(item, group), &BitOutput::shortInt32); }
  int shortCountOf(int item, int group = 0) { return writeCount(countItems(item, group), &BitOutput::shortInt16); }
  bool has(int item);  // writes whether there is another group with that code
  bool more(int& left) const { return left > 0 && left--; }

  void enclosed(int group, std::string_view, auto fields) {
    const std::tuple outside(begin_, end_, after_);
    enter(group), fields();
    const uint32_t behind = end_;
    std::tie(begin_, end_, after_) = outside;
    begin_ = behind;
  }
  void later(auto fields, int /*place*/ = 0) {
    const std::tuple before(subclass_, begin_, end_, partEnd_, isInOrder_);
    subclass_ = {};  // the groups may belong to another subclass
    fields();
    std::tie(subclass_, begin_, end_, partEnd_, isInOrder_) = before;
  }
  void held() {}
  void drop(auto fields) { fields(); }

  // Direct access to the groups, for values with special encodings. Returns the next group with that code, or null.
  const DxfItem* next(int group);
  int64_t wholeOf(int group, int64_t usual);
  double realOf(int group, double usual);
  std::array<double, 3> pointOf(int group);
  std::string_view textAt(int group);
  std::string longTextOf(int last, int first);  // `first`: group code of all parts except the last one

 private:
  bool isOwn(const DxfItem& marker) const;
  void enter(int group);
  const DxfItem* nextInOrder(int group);
  void reference(DwgReference kind, int group);
  int storedCount(int group), countItems(int item, int group);
  int writeCount(int count, void (BitOutput::*write)(int64_t)) {
    (object.data.*write)(count);
    return count;
  }

  std::string_view subclass_;  // empty: all except AcDbEntity
  uint32_t begin_ = 0, end_ = 0, partEnd_ = 0;
  std::array<uint32_t, 512> after_;  // for each group code, the index after the last group used
  bool isInOrder_ = false;
};
