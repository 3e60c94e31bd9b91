/*
 * Turns the values of a .dwg object into DXF groups, appended to the shared list source.groups.
 * The stream doesn't name its values, so a value is read even if no group is wanted; otherwise the
 * next read would start at the wrong bit. Version checks choose between encodings, and some
 * default values add no group. Groups that belong further back in DXF wait in held_ until held()
 * appends them, at the latest in the destructor.
 */
#include "database/files/dwg_reader.h"

#include "core/color.h"

// start_ already counts the marker that is added below: with 3 groups in the list it is 4, or 3
// without a marker.
DwgReader::DwgReader(DwgSource& source, std::string_view marker)
    : source(source), start_(source.groups.items.size() + !marker.empty()), hasUsualMarker_(!marker.empty()) {
  if (hasUsualMarker_) source.groups.text(100, marker);
}

void DwgReader::subclass(std::string_view name) {
  std::vector<DxfItem>& items = source.groups.items;
  // The default marker is removed only while it is still the last group. Once a value follows it,
  // it stays, and the new name begins a further subclass.
  if (hasUsualMarker_ && items.size() == start_) items.pop_back();
  hasUsualMarker_ = false;
  source.groups.text(100, name);
}

bool DwgReader::flag(int group, int bit, bool isNot) {
  // With isNot, a stored 0 counts as set, so it returns true and passes on the bit.
  const bool isSet = source.data.bit() != isNot;
  source.groups.addBit(group, isSet ? bit : 0);
  return isSet;
}

void DwgReader::unlessZero() {
  // Must directly follow a call that added a group, since it tests and removes whatever is last in
  // the list.
  const DxfItem& last = source.groups.items.back();
  if (last.kind == DxfItem::kReal ? last.real[0] == 0 : last.integer == 0) source.groups.items.pop_back();
}

// Version R14 lacks the short encodings of default values.
void DwgReader::thickness(int group) {
  if (!since(OdDb::k2000)) return void(real(group));
  if (const double value = source.data.thickness()) source.groups.real(group, value);
}

void DwgReader::direction(int group) {
  if (!since(OdDb::k2000)) return point(group);
  double axes[3];
  source.data.direction(axes);
  // The default direction (0, 0, 1) adds no group. Versions before 2000 have returned above with a
  // full point.
  if (axes[0] || axes[1] || axes[2] != 1) source.groups.point(group, axes, 3);
}

void DwgReader::point(int group) {
  double axes[3];
  source.data.shortPoint(axes);
  if (group) source.groups.point(group, axes, 3);
}

void DwgReader::point2d(int group) {
  double axes[2];
  for (double& axis : axes) axis = source.data.real();
  if (group) source.groups.point(group, axes, 2);
}

void DwgReader::point2d(int group, double height) {
  double axes[3] = {0, 0, height};
  for (int i = 0; i < 2; ++i) axes[i] = source.data.real();
  source.groups.point(group, axes, 3);
}

void DwgReader::plainPoint(int group) {
  double axes[3];
  for (double& axis : axes) axis = source.data.real();
  if (group) source.groups.point(group, axes, 3);
}

void DwgReader::elevation(int group) {
  const double axes[3] = {0, 0, source.data.shortReal()};
  source.groups.point(group, axes, 3);
}

void DwgReader::color(int group, int) {
  if (since(OdDb::k2004))
    source.color(group, source.data);
  else
    int16(group);
}

void DwgReader::colorValue(int group, int) {
  const int index = source.data.shortInt16();
  // Before 2004 the index is all there is, so it is converted to a colour value. Later the index
  // is read but not used, as the value itself follows.
  if (!since(OdDb::k2004)) return source.groups.integer(group, int32_t(OdCmEntityColor::fromIndex(index).color()));
  source.groups.integer(group, source.data.shortInt32());
  source.data.byte();
}

void DwgReader::text(int group) {
  const std::string_view text = source.text();
  if (group) source.groups.text(group, text);
}

void DwgReader::bytes(int group, int count) {
  // A negative count becomes 0; converted to size_t, it would be huge.
  const std::string_view bytes = source.bytes(source.data, size_t(std::max(count, 0)));
  if (group) source.groups.bytes(group, bytes);
}

void DwgReader::name(int group) {
  text(group);
  const bool isOlder = !since(OdDb::k2007);
  // Before 2007, the number lies between two single bits. Reading them in other versions would
  // shift all later values.
  if (isOlder) bit();
  int16();
  if (isOlder) bit();
  hardPointer();
}

void DwgReader::nameOfRecord(int group) {
  const std::string_view name = source.records.nameOf(source.reference());
  if (!name.empty()) source.groups.text(group, name);
}

void DwgReader::reference(int group, DwgNull null) {
  const uint64_t handle = source.reference();
  // A null handle adds a group only with kWithNull, which keeps the positions in lists of a fixed
  // length.
  if (group && (handle || null == kWithNull)) source.groups.handle(group, handle);
}

void DwgReader::hold(size_t first, int place) {
  std::vector<DxfItem>&items = source.groups.items, &held = held_[size_t(place)];
  // Appends, so that several later() calls can share a place and keep their order.
  held.insert(held.end(), items.begin() + ptrdiff_t(first), items.end());
  items.resize(first);
}

void DwgReader::held() {
  std::vector<DxfItem>& items = source.groups.items;
  // Goes by place, from 0 to 5, not by the order of the calls. The lists are cleared, so that the
  // call in the destructor doesn't add the same groups again.
  for (std::vector<DxfItem>& held : held_) {
    items.insert(items.end(), held.begin(), held.end());
    held.clear();
  }
}
