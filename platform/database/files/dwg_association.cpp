// Dimension associations: the object points that a dimension is attached to.
#include "database/files/dwg_class_layouts.h"

namespace {

// Reference to one point.
class FollowedPoint {
 public:
  FollowedPoint(DwgObject& object, std::span<const DxfItem> items) : object_(object), items_(items) {}

  void write() const {
    enum { kNowhere = 0, kCrossing = 6, kApparentCrossing = 11 };
    BitOutput& data = object_.data;
    const int64_t snap = value(72).integer;
    object_.text(textOf(value(1)));
    data.byte(unsigned(snap));
    objects(331, 4);
    if (snap != kNowhere) place(73, 91, 301);
    data.shortReal(value(40).real[0]);
    data.shortPoint(value(10).real);
    if (snap == kCrossing || snap == kApparentCrossing) {
      objects(332, 5);
      place(74, 92, 302);
    }
    data.bit(value(75).integer != 0);
  }

 private:
  const DxfItem& value(int group) const {
    static const DxfItem none{};
    const auto at = std::ranges::find(items_, group, &DxfItem::group);
    return at == items_.end() ? none : *at;
  }
  int64_t count(int group) const { return std::ranges::count(items_, group, &DxfItem::group); }

  void objects(int group, int code) const {
    object_.data.shortInt32(count(group));
    for (const DxfItem& item : items_) {
      if (item.group == group) object_.reference(code, uint64_t(item.integer));
    }
  }
  // The subentity, and the path of block references that contain it.
  void place(int type, int index, int outer) const {
    object_.data.shortInt32(value(type).integer);
    object_.data.shortInt32(value(index).integer);
    object_.data.shortInt32(count(outer));
    for (const DxfItem& item : items_) {
      if (item.group == outer) object_.text(textOf(item));
    }
  }

  DwgObject& object_;
  std::span<const DxfItem> items_;
};

}  // namespace

void writeDwgAssociation(DwgObject& object) {
  const auto isEnd = [](const DxfItem& item) { return item.group == 1 || item.group >= 1000; };
  const std::span<const DxfItem> items = object.from.items;
  for (auto at = std::ranges::find_if(items, isEnd); at != items.end() && at->group == 1;) {
    const auto end = std::find_if(at + 1, items.end(), isEnd);
    FollowedPoint(object, {at, end}).write();
    at = end;
  }
}
