#include "database/files/kept_bits.h"

#include "database/files/dwg_writer.h"
#include "database/proxy.h"

namespace {

enum { kClass = 91, kVersion = 95, kFromDxf = 70 };
// Group codes for the sizes in bits, in newer and older DXF versions.
constexpr int dataSizes[] = {161, 93}, textSizes[] = {162, 96};
bool isOf(const int (&sizes)[2], int group) { return group == sizes[0] || group == sizes[1]; }

// The upper half of the number is the maintenance release.
bool isOlder(int64_t told, OdDb::DwgVersion version) { return (told & 0xFFFF) < version; }
bool isHeld(int64_t told, int64_t type, OdDb::DwgVersion version) {
  return (told & 0xFFFF) == version || (isOlder(told, version) && type > proxyObject);
}

const DxfItem* itemOf(const BufferedObject& object, int group) {
  const auto at = std::ranges::find(object.items, group, &DxfItem::group);
  return at == object.items.end() ? nullptr : &*at;
}

}  // namespace

bool hasKeptBits(const OdDbObject& object, OdDb::DwgVersion version) {
  const ProxyHolder* proxy = ProxyHolder::of(object);
  if (!proxy || !proxy->proxyContent().dxfName.starts_with(L"ACAD_PROXY_")) return false;
  const OdResBufList& groups = proxy->proxyContent().groups;
  const auto told = std::ranges::find(groups, int(kVersion), &OdResBuf::type),
             type = std::ranges::find(groups, int(kClass), &OdResBuf::type);
  const auto isSize = [](const OdResBuf& item) { return isOf(dataSizes, item.type); };
  return told != groups.end() && type != groups.end() && isHeld(told->integer(), type->integer(), version) &&
         std::ranges::any_of(groups, isSize);
}

bool hasKeptBits(const BufferedObject& object, OdDb::DwgVersion version) {
  if (!object.type.starts_with("ACAD_PROXY_")) return false;
  const DxfItem *told = itemOf(object, kVersion), *type = itemOf(object, kClass);
  return told && type && isHeld(told->integer, type->integer, version) &&
         std::ranges::any_of(object.items, [](const DxfItem& item) { return isOf(dataSizes, item.group); });
}

int typeOfKept(const BufferedObject& object, OdDb::DwgVersion version) {
  if (isOlder(itemOf(object, kVersion)->integer, version))
    return object.type == "ACAD_PROXY_ENTITY" ? proxyEntity : proxyObject;
  const int64_t type = itemOf(object, kClass)->integer;
  return type < proxyEntity ? int(type) : 0;
}

// Version information that newer files store with objects from older ones.
static void writeOrigin(DwgObject& object) {
  const DwgIndex& drawing = object.drawing;
  const int64_t version = itemOf(object.from, kVersion)->integer;
  const bool isApart = drawing.since(OdDb::k2018);
  object.data.shortInt32(drawing.classNumber(drawing.typeOf(object.from)));
  object.data.shortInt32(isApart ? version & 0xFFFF : version);
  if (isApart) object.data.shortInt32(version >> 16);
  const DxfItem* isFromDxf = itemOf(object.from, kFromDxf);
  if (drawing.since(OdDb::k2000)) object.data.bit(isFromDxf && isFromDxf->integer);
}

void writeKeptBits(DwgWriter& writer) {
  DwgObject& object = writer.object;
  if (isOlder(itemOf(object.from, kVersion)->integer, object.drawing.version())) writeOrigin(object);
  BitOutput streams[2];  // values, texts
  BitOutput* next = nullptr;
  int64_t left = 0;
  bool isOwn = false;  // after the common properties
  for (const DxfItem& item : object.from.items) {
    if (item.group >= 1000) break;
    isOwn |= item.group == kVersion;
    if (!isOwn) continue;
    if (isOf(dataSizes, item.group) || isOf(textSizes, item.group)) {
      next = &streams[isOf(textSizes, item.group)];
      left = item.integer;
    } else if (next && (item.group == 310 || item.group == 311)) {
      for (char byte : textOf(item)) {
        const int count = int(std::clamp<int64_t>(left, 0, 8));
        next->bits(uint8_t(byte) >> (8 - count), count);
        left -= count;
      }
    } else if (item.kind == DxfItem::kHandle) {
      const auto kind = std::ranges::find(groupsOfReferences, item.group, &std::pair<DwgReference, int>::second);
      if (kind != std::end(groupsOfReferences)) object.reference(kind->first, uint64_t(item.integer));
    }
  }
  object.data.append(streams[0]);
  object.appendTexts(streams[1]);
}
