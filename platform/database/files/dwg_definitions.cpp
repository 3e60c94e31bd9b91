/*
 * Handles the parts of dictionaries, extension records, groups, draw orders, layouts and other
 * definitions for which reading and writing differ too much for one shared list. Reading turns the
 * bits of f.source into DXF groups; writing takes the groups of f.object.from and appends bits to
 * f.object. The two directions must keep the same order and the same version checks, since nothing
 * in the bits names a value. Counts and sizes precede what they count, so several writers collect
 * first and write afterwards.
 */
#include "database/files/dwg_definitions.h"

// Null owners are kept, so that each name still has its group 350 and the pairs don't shift.
void dwg::entriesOfDictionary(DwgReader& f, bool hasMerging) {
  int entries = f.count();
  if (hasMerging) f.int16(281);
  if (!f.source.isR13) f.byte(280);
  while (f.more(entries)) f.text(3), f.softOwner(350, kWithNull);
}

void dwg::entriesOfDictionary(DwgWriter& f, bool hasMerging) {
  DwgObject& object = f.object;
  std::vector<std::pair<std::string_view, uint64_t>> held;
  std::string_view name;
  for (const DxfItem& item : object.from.items) {
    if (item.group >= 1000) break;
    if (item.group == 3) name = textOf(item);
    const bool isEntry = item.group == 350 || item.group == 360;
    if (isEntry && !name.empty() && object.drawing.isHeld(uint64_t(item.integer))) {
      held.push_back({name, uint64_t(item.integer)});
    }
    // A name serves one handle only. An owner group before the first name is no entry, and a name
    // whose object isn't held is dropped with it: 3 "A", 350 (not held), 3 "B", 360 (held) gives a
    // count of 1 with just "B".
    if (isEntry) name = {};
  }
  object.data.shortInt32(int64_t(held.size()));
  if (hasMerging) f.int16(281, 1);
  f.byte(280);
  for (const auto& [key, handle] : held) {
    object.text(key);
    // Entries from group 360 get the code of a soft owner, too, so reading returns all entries in
    // group 350.
    object.reference(kSoftOwner, handle);
  }
}

// Extension records store angles in radians, DXF in degrees.
constexpr double degree = OdaPI / 180;
// Shared by writeItem and readItem, so that 90 degrees are stored as about 1.5708 and read as 90
// again. Group 59 is no longer an angle.
static bool isAngle(int group) { return group >= 50 && group <= 58; }

// The file doesn't store the kind of a value. readItem derives it from the group alone, so each
// value must be written in the form that its group implies.
static void writeItem(DwgObject& object, BitOutput& data, const DxfItem& item) {
  data.int16(numberInFile(item.group));
  switch (item.kind) {
    case DxfItem::kText: {
      const bool isWide = object.drawing.since(OdDb::k2007);
      // The length is a 16-bit count of characters, so texts are cut to 32767 of them. In wide
      // text these are 65534 bytes: 40000 characters, or 80000 bytes, are cut there, and the
      // length becomes 32767.
      const std::string text = object.drawing.encoded(textOf(item)).substr(0, isWide ? 2 * INT16_MAX : INT16_MAX);
      data.int16(int64_t(isWide ? text.size() / 2 : text.size()));
      if (!isWide) data.byte(unsigned(object.drawing.codePage()));
      data.bytes(text);
      return;
    }
    case DxfItem::kPoint:
      for (double axis : item.real) data.real(axis);
      return;
    case DxfItem::kReal:
      return data.real(isAngle(item.group) ? item.real[0] * degree : item.real[0]);
    case DxfItem::kBytes:
      data.byte(item.length);
      return data.bytes(textOf(item));
    case DxfItem::kHandle: {
      // A handle that isn't held becomes 0 instead of being left out, so that the number and order
      // of the groups stay the same.
      const int64_t handle = object.drawing.isHeld(uint64_t(item.integer)) ? item.integer : 0;
      data.int32(handle);
      return data.int32(handle >> 32);
    }
    default:
      break;
  }
  // These groups take one byte whatever dxfValueOf says; readItem makes the same exception.
  if (item.group >= 280 && item.group < 290) return data.byte(unsigned(item.integer));
  switch (dxfValueOf(item.group)) {
    case DxfValue::kBool:
      return data.byte(unsigned(item.integer));
    case DxfValue::kInt32:
      return data.int32(item.integer);
    case DxfValue::kInt64:
      data.int32(item.integer);
      return data.int32(item.integer >> 32);
    case DxfValue::kReal:
      return data.real(double(item.integer));
    default:
      return data.int16(item.integer);
  }
}

void dwg::extensionRecord(DwgWriter& f) {
  DwgObject& object = f.object;
  // The first group 280 is the cloning flag, which is stored after the groups. The loop compares
  // addresses, so a later 280 remains part of the data.
  const DxfItem* cloning = object.from.find(280);
  // Collected separately because the size in bytes precedes the groups.
  BitOutput groups;
  bool isInside = false;
  for (const DxfItem& item : object.from.items) {
    if (item.group >= 1000) break;
    const bool isNewer = !object.drawing.since(OdDb::k2010) && dxfValueOf(item.group) == DxfValue::kInt64;
    if (isInside && &item != cloning && !isNewer) writeItem(object, groups, item);
    // Set after the test above, so the first subclass marker isn't written itself, but all that
    // follows it is.
    isInside |= item.group == 100;
  }
  object.data.shortInt32(int64_t(groups.data().size()));
  object.data.append(groups);
  if (object.drawing.since(OdDb::k2000)) object.data.shortInt16(cloning ? cloning->integer : 1);
}

// Unlike extensionRecord, this stores the kind with each group, so readGroups needs no knowledge
// of the group, and angles stay in degrees.
void dwg::writeGroups(DwgWriter& f) {
  DwgObject& object = f.object;
  BitOutput& data = object.data;
  bool isOwn = false;  // after the common properties
  for (const DxfItem& item : object.from.items) {
    if (item.group >= 1000) break;
    // An entity has its common properties under AcDbEntity, so output starts with the first other
    // marker, which is included: of 100 "AcDbEntity", 8, 100 "AcDbX", 40 the last two are written.
    isOwn |= item.group == 100 && textOf(item) != "AcDbEntity";
    if (!isOwn) continue;
    data.shortInt16(item.group);
    data.byte(unsigned(item.kind));
    if (item.kind == DxfItem::kText || item.kind == DxfItem::kBytes) {
      const std::string text = item.kind == DxfItem::kText && !object.drawing.since(OdDb::k2007)
                                   ? object.drawing.encoded(textOf(item))
                                   : std::string(textOf(item));
      data.shortInt32(int64_t(text.size()));
      data.bytes(text);
    } else if (item.kind == DxfItem::kPoint) {
      data.byte(item.length);
      for (uint32_t i = 0; i < item.length; ++i) data.real(item.real[i]);
    } else if (item.kind == DxfItem::kReal) {
      data.real(item.real[0]);
    } else {
      const bool isLost = item.kind == DxfItem::kHandle && !object.drawing.isHeld(uint64_t(item.integer));
      data.int32(isLost ? 0 : item.integer);
      data.int32(isLost ? 0 : item.integer >> 32);
    }
  }
  // Group 0 ends the list for readGroups.
  data.shortInt16(0);
}

void dwg::readGroups(DwgReader& f) {
  DwgSource& source = f.source;
  BitInput& data = source.data;
  GroupList& groups = source.groups;
  // An overrun counts as the final 0, so truncated data can't keep the loop running.
  while (const int group = source.isOverrun() ? 0 : data.shortInt16()) {
    const auto kind = DxfItem::Kind(data.byte());
    if (kind == DxfItem::kText || kind == DxfItem::kBytes) {
      const std::string_view bytes = source.bytes(data, size_t(std::max(data.shortInt32(), 0)));
      if (kind == DxfItem::kText)
        groups.text(group, bytes);
      else
        groups.bytes(group, bytes);
    } else if (kind == DxfItem::kPoint) {
      double axes[3] = {};
      const int count = std::min<int>(data.byte(), 3);
      for (int i = 0; i < count; ++i) axes[i] = data.real();
      groups.point(group, axes, count);
    } else if (kind == DxfItem::kReal) {
      groups.real(group, data.real());
    } else {
      // The eight bytes are the two halves that writeGroups stores, the lower one first.
      const auto value = data.number(8);
      if (kind == DxfItem::kHandle)
        groups.handle(group, value);
      else
        groups.integer(group, int64_t(value));
    }
  }
}

static bool readItem(DwgSource& source, BitInput& in) {
  const int number = int16_t(in.int16()), group = number < 1000 ? number : numberOfOwnGroup(number);
  GroupList& groups = source.groups;
  const DxfValue kind = dxfValueOf(group);
  // Without a valid group the length of its value is unknown, so nothing after it can be read
  // either.
  if (in.isOverrun() || group < 0) return false;
  if (isFirstAxis(group)) {
    double axes[3];
    for (double& axis : axes) axis = in.real();
    groups.point(group, axes, 3);
  } else if (kind == DxfValue::kText) {
    const size_t length = in.int16();
    if (!source.since(OdDb::k2007)) in.byte();  // the code page
    groups.text(group, source.since(OdDb::k2007) ? source.wideText(in, length) : source.plainText(in, length));
  } else if (kind == DxfValue::kBytes) {
    groups.bytes(group, source.bytes(in, in.byte()));
  } else if (kind == DxfValue::kReal) {
    groups.real(group, isAngle(group) ? in.real() / degree : in.real());
  } else if (kind == DxfValue::kHandle) {
    groups.handle(group, in.number(8));
  } else {
    const bool isByte = kind == DxfValue::kBool || (group >= 280 && group < 290);
    const int64_t value = isByte                     ? in.byte()
                          : kind == DxfValue::kInt16 ? int16_t(in.int16())
                          : kind == DxfValue::kInt32 ? int32_t(in.int32())
                                                     : int64_t(in.number(8));
    groups.integer(group, value);
  }
  return !in.isOverrun();
}

void dwg::extensionRecord(DwgReader& f) {
  DwgSource& source = f.source;
  GroupList& groups = source.groups;
  groups.integer(280, 1);
  // DXF has the flag before the data, the file has it behind. A place with the default 1 is
  // therefore reserved here and filled at the end, by index because adding groups may move the
  // items.
  const size_t cloning = groups.items.size() - 1;
  BitInput& data = source.data;
  const size_t size = size_t(std::max(data.shortInt32(), 0));
  // The groups are read from a copy while `data` skips their whole size. If readItem gives up
  // early, the flag is still read from the right place.
  BitInput values = data;
  data.skip(8 * size);
  const size_t end = std::min(values.at() + 8 * size, values.end());
  // An item needs more than the 16 bits of its group number, so a shorter rest is ignored as
  // padding.
  while (values.at() + 16 < end && readItem(source, values)) {
  }
  if (source.since(OdDb::k2000)) groups.items[cloning].integer = source.data.shortInt16();
}

void dwg::membersOfGroup(DwgReader& f) {
  for (int members = f.count(); f.more(members);) f.hardPointer(340, kWithNull);
}

void dwg::membersOfGroup(DwgWriter& f) {
  // Members that aren't held are left out rather than written as null, so the count is known only
  // after all have been checked.
  std::vector<uint64_t> held;
  while (const DxfItem* member = f.next(340)) {
    if (f.object.drawing.isHeld(uint64_t(member->integer))) held.push_back(uint64_t(member->integer));
  }
  f.object.data.shortInt32(int64_t(held.size()));
  for (uint64_t member : held) f.object.reference(kHardPointer, member);
}

// Pairs of an entity and the handle that determines its position in the draw order.
void dwg::drawOrder(DwgReader& f) {
  int entities = f.count();
  f.softPointer(330);
  while (f.more(entities)) {
    f.softPointer(331, kWithNull);
    // The place is in the data, not among the references, and may be stored relative to the
    // object's own handle.
    f.source.groups.handle(5, f.source.data.handle().from(f.source.handle));
  }
}

void dwg::drawOrder(DwgWriter& f) {
  DwgObject& object = f.object;
  std::vector<std::pair<uint64_t, uint64_t>> held;
  while (const DxfItem* entity = f.next(331)) {
    const DxfItem* place = f.next(5);
    const auto handle = uint64_t(entity->integer);
    // Only the entity has to be held. Its place is just a key for sorting and is written even if
    // no object has that handle.
    if (place && object.drawing.isHeld(handle)) held.emplace_back(handle, uint64_t(place->integer));
  }
  object.data.shortInt32(int64_t(held.size()));
  f.softPointer(330);
  for (auto [entity, place] : held) {
    object.data.handle(0, place);
    object.reference(kSoftPointer, entity);
  }
}

void dwg::linetypeOfLine(DwgReader& f) {
  if (f.since(OdDb::k2018)) return f.hardPointer(6, kWithNull);
  f.source.groups.handle(6, f.source.records.linetype(f.int16()));
}

// Before 2018 lines refer to a linetype by its position in the table, without counting ByLayer and
// ByBlock, which have fixed numbers. With the records ByBlock, ByLayer, CONTINUOUS, DASHED, the
// last one gets 1. A linetype that isn't in the table becomes ByLayer.
static int linetypeNumber(const DwgIndex& drawing, uint64_t linetype) {
  constexpr int byLayer = 32767, byBlock = 32766;
  if (!linetype || linetype == drawing.byLayer) return byLayer;
  if (linetype == drawing.byBlock) return byBlock;
  int number = 0;
  for (const BufferedObject* record : drawing.records("LTYPE")) {
    if (record->handle == linetype) return number;
    number += record->handle != drawing.byLayer && record->handle != drawing.byBlock;
  }
  return byLayer;
}

void dwg::linetypeOfLine(DwgWriter& f) {
  DwgObject& object = f.object;
  const DxfItem* item = f.next(6);
  const uint64_t linetype = item ? uint64_t(item->integer) : 0;
  if (f.since(OdDb::k2018)) return object.reference(kHardPointer, linetype ? linetype : object.drawing.byLayer);
  object.data.shortInt16(linetypeNumber(object.drawing, linetype));
}

void dwg::viewportsOfLayout(DwgWriter& f) {
  DwgObject& object = f.object;
  // The viewports come from the contents of the block that the layout refers to, not from groups
  // of the layout. The count stays right even if one isn't held, since reference() then writes a
  // null handle.
  const auto& viewports = object.drawing.contents(object.from.reference(330, "AcDbLayout")).viewports;
  object.data.shortInt32(int64_t(viewports.size()));
  for (uint64_t viewport : viewports) object.reference(kSoftPointer, viewport);
}

// The encoding of procedural textures is unknown.
int dwg::sourceOfMap(DwgReader& f, int group) {
  const int source = f.byte(group);
  if (source == kComputed) f.source.data.skip(SIZE_MAX);
  return source;
}

int dwg::sourceOfMap(DwgWriter& f, int group) {
  // A missing source, or one above kFromFile, is written as kFromFile. The result is the value in
  // the file, so the caller continues with the fields that belong to it.
  const int source = std::min<int>(int(f.wholeOf(group, kFromFile)), kFromFile);
  f.object.data.byte(unsigned(source));
  return source;
}

int dwg::geodataLayout(DwgReader& f) {
  const int layout = f.int32();
  f.constant(90, std::max(layout, 2));  // the version of the DXF groups
  return layout;
}

int dwg::geodataLayout(DwgWriter& f) {
  // Before 2010 the layout is always 1, whatever group 90 says; later it is at least 2. Reading
  // layout 1 gives group 90 the value 2, but returns 1 to the caller.
  const int64_t layout = f.since(OdDb::k2010) ? std::max<int64_t>(f.wholeOf(90, 2), 2) : 1;
  f.object.data.shortInt32(layout);
  return int(layout);
}

// The first layout has an angle.
void dwg::north(DwgReader& f) {
  // The angle is measured from the y axis, hence the sine for x: 0 gives (0, 1), and a quarter
  // turn gives (1, 0).
  const double angle = f.real(), axes[] = {std::sin(angle), std::cos(angle)};
  f.source.groups.point(12, axes, 2);
}

void dwg::north(DwgWriter& f) {
  const std::array<double, 3> axes = f.pointOf(12);
  // Swapped arguments match the angle from the y axis: (1, 0) gives half of pi. The length is
  // lost, so (2, 0) is read back as (1, 0).
  f.object.data.shortReal(std::atan2(axes[0], axes[1]));
}
