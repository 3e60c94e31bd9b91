#include "database/files/kept_bits.h"

#include <bit>

#include "database/drawing_state.h"
#include "database/files/coded_file.h"
#include "database/files/drawing_writer.h"
#include "database/files/foreign_groups.h"
#include "database/object_access.h"
#include "database/proxy.h"
#include "database/unrecorded.h"
#include "entities/entity.h"

static const OdString referenceMarker = L"AcDbBlockReference";

namespace {

class BitInput {
 public:
  BitInput(std::string_view data, size_t at) : data_(data), at(at) {}

  bool bit() {
    const size_t place = at++;
    return place / 8 < data_.size() && data_[place / 8] >> (7 - place % 8) & 1;
  }
  uint64_t bits(int count) {
    uint64_t value = 0;
    while (count--) value = value << 1 | uint64_t(bit());
    return value;
  }
  uint64_t number(int bytes) {  // lowest byte first
    uint64_t value = 0;
    for (int i = 0; i < bytes; ++i) value |= bits(8) << 8 * i;
    return value;
  }
  uint64_t shortNumber(int bytes) {
    const uint64_t kind = bits(2);
    return kind < 2 ? number(kind ? 1 : bytes) : kind == 2 ? 0 : 256;
  }
  double shortReal() {
    const uint64_t kind = bits(2);
    return kind ? kind == 1 : std::bit_cast<double>(number(8));
  }
  std::pair<int, uint64_t> handle() {
    const int code = int(bits(4)), count = int(bits(4));
    return {code, bits(8 * std::min(count, 8))};
  }

 private:
  std::string_view data_;

 public:
  size_t at;  // in bits
};

struct Bits {
  std::vector<uint8_t> data;
  int64_t count = 0;
};

Bits bitsBetween(BitInput in, size_t end) {
  Bits bits{{}, int64_t(end) - int64_t(in.at)};
  for (; in.at + 8 <= end;) bits.data.push_back(uint8_t(in.bits(8)));
  if (const int left = int(end - in.at)) bits.data.push_back(uint8_t(in.bits(left) << (8 - left)));
  return bits;
}

// References are stored in the groups that DXF has for their kinds. Codes from 6 on mean a distance from the own
// handle.
constexpr std::pair<int, int> groupsOfCodes[] = {{2, 350}, {3, 360}, {4, 330}, {5, 340}};
constexpr int nearGroup = 331, rotationGroup = 40;

uint64_t targetOf(std::pair<int, uint64_t> reference, uint64_t own) {
  const auto [code, value] = reference;
  return code == 6 ? own + 1 : code == 8 ? own - 1 : code == 10 ? own + value : code == 12 ? own - value : value;
}

constexpr uint64_t firstClass = 500;  // smaller numbers are those of built-in types

uint64_t typeIn(BitInput& in) {
  constexpr uint64_t firstOfOthers = 0x1F0;
  const uint64_t kind = in.bits(2);
  return kind ? kind == 1 ? in.number(1) + firstOfOthers : in.number(2) : in.number(1);
}

// Skips the values that all entities have, and returns how many references belong to them. None: the object can't be
// kept, as another section has data for it.
struct Look {
  uint64_t color = 0, transparency = 0;
};
std::optional<uint64_t> passHead(BitInput& in, OdDb::DwgVersion version, bool isEntity, Look* look = nullptr) {
  enum { kOther = 3, kNamedColor = 0x4000, kExactColor = 0x8000, kTransparent = 0x2000 };
  const bool hasOwner = !isEntity || !in.bits(2);
  uint64_t references = hasOwner + in.shortNumber(4);  // reactors
  const bool isPaged = version >= OdDb::k2004;
  references += !isPaged || !in.bit();                     // the extension dictionary
  if (isEntity && !isPaged && !in.bit()) references += 2;  // the previous and next entity
  if (version >= OdDb::k2013 && in.bit()) return {};
  if (!isEntity) return references;
  const uint64_t color = in.shortNumber(2);
  references += 1 + bool(color & kNamedColor);  // the layer
  const uint64_t exact = color & kExactColor ? in.shortNumber(4) : 0;
  const uint64_t transparency = color & kTransparent ? in.shortNumber(4) : 0;
  if (look) *look = {exact, transparency};
  if (!in.bits(2)) in.at += 64;  // linetype scale
  const bool hasMaterial = version >= OdDb::k2007;
  for (int i = 0; i < 2 + hasMaterial; ++i) references += in.bits(2) == kOther;  // linetype, plot style, material
  if (hasMaterial) references += in.bits(8) == kOther;                           // shadow
  for (int i = 0; version >= OdDb::k2010 && i < 3; ++i) references += in.bit();  // visual styles
  in.shortNumber(2);
  in.bits(8);
  return references;
}

// Skips the values that a table shares with a block reference, which are written anew. Returns its rotation, or nothing
// if it has attributes.
std::optional<double> passReference(BitInput& in) {
  for (int i = 0; i < 3; ++i) in.shortReal();  // the place
  const uint64_t scales = in.bits(2);
  if (scales == 0 || scales == 2) in.at += 64;
  for (int i = 0; scales < 2 && i < 2; ++i) {
    constexpr int sizes[] = {0, 4, 6, 8};
    in.at += size_t(8 * sizes[in.bits(2)]);
  }
  const double rotation = in.shortReal();
  for (int i = 0; i < 3; ++i) in.shortReal();  // the normal
  return in.bit() ? std::optional<double>() : rotation;
}

enum class Kind { kObject, kEntity, kReference };

// An object up to its picture. Nothing if it is damaged.
struct Frame {
  BitInput in;                 // behind the picture
  size_t values = 0, end = 0;  // where the values and the references end
  uint64_t type = 0, own = 0;  // own: its handle
};
std::optional<Frame> frameAt(std::string_view objects, size_t at, OdDb::DwgVersion version, bool isEntity) {
  BitInput in(objects, at * 8);
  size_t size = 0, referenceSize = 0;
  for (int shift = 0, word = 0x8000; word & 0x8000 && shift < 60; shift += 15) {
    word = int(in.number(2));
    size |= size_t(word & 0x7FFF) << shift;
  }
  const bool isNewer = version >= OdDb::k2010;
  for (int shift = 0, byte = 0x80; isNewer && byte & 0x80 && shift < 60; shift += 7) {
    byte = int(in.number(1));
    referenceSize |= size_t(byte & 0x7F) << shift;
  }
  const size_t begin = in.at, end = begin + 8 * size;
  const uint64_t type = isNewer ? typeIn(in) : in.shortNumber(2);
  const size_t values = isNewer ? end - referenceSize : begin + in.number(4);
  if (end > 8 * objects.size() || referenceSize > 8 * size || values > end) return {};
  const uint64_t own = in.handle().second;
  while (const uint64_t data = in.shortNumber(2)) {
    in.handle();
    in.at += 8 * data;
    if (in.at > values) return {};
  }
  if (isEntity && in.bit()) in.at += 8 * in.number(isNewer ? int(in.bits(3)) : 4);
  return in.at > values ? std::optional<Frame>() : Frame{in, values, end, type, own};
}

// What the object has beside the values of all objects. A block reference may stand for a table; otherwise it has no
// groups.
OdResBufList groupsOf(std::string_view objects, size_t at, OdDb::DwgVersion version, const OdDbDatabase& drawing,
                      Kind kind) {
  const bool isEntity = kind != Kind::kObject;
  const std::optional<Frame> frame = frameAt(objects, at, version, isEntity);
  if (!frame || (kind == Kind::kReference && frame->type < firstClass)) return {};
  auto [in, values, end, type, own] = *frame;
  const std::optional<uint64_t> ofHead = passHead(in, version, isEntity);
  if (!ofHead) return {};
  const bool isTable = kind == Kind::kReference;
  const std::optional<double> rotation = isTable ? passReference(in) : 0;
  if (!rotation) return {};

  const bool isApart = version >= OdDb::k2007;
  BitInput sizes(objects, values - isApart);
  const bool hasTexts = isApart && sizes.bit();
  size_t textSize = 0, textEnd = values - isApart;
  if (hasTexts) {
    sizes.at = textEnd -= 16;
    textSize = sizes.number(2);
    if (textSize & 0x8000) {
      sizes.at = textEnd -= 16;
      textSize = (textSize & 0x7FFF) | sizes.number(2) << 15;
    }
  }
  if (textEnd < in.at + textSize) return {};
  const Bits data = bitsBetween(in, textEnd - textSize), texts = bitsBetween({objects, textEnd - textSize}, textEnd);
  OdResBufList groups{{102, OdString(keptBitsMark)}, {70, int(version)}, {71, type < firstClass ? type : 0}};
  if (isTable) groups.emplace_back(rotationGroup, *rotation);
  for (const Bits* bits : {&data, &texts}) {
    groups.emplace_back(90, bits->count);
    if (bits->count) groups.emplace_back(310, bits->data);
  }
  BitInput references(objects, values);
  for (uint64_t others = *ofHead + isTable; others && references.at < end; --others) references.handle();
  while (references.at + 8 <= end) {
    const auto reference = references.handle();
    const auto known = std::ranges::find(groupsOfCodes, reference.first, &std::pair<int, int>::first);
    const OdDbObjectId id = const_cast<OdDbDatabase&>(drawing).getOdDbObjectId(OdDbHandle(targetOf(reference, own)));
    groups.emplace_back(known == std::end(groupsOfCodes) ? nearGroup : known->second, ads_name{{id.asOldId(), 0}});
  }
  groups.emplace_back(102, L"}");
  return groups;
}

// Version 2000 tells at the beginning where the sections lie.
std::string objectMapOf(std::string_view file) {
  constexpr size_t entry = 9, first = 25, number = 2;
  BitInput place(file, 8 * (first + number * entry + 1));
  const size_t at = place.number(4), size = place.number(4);
  return std::string(file.substr(std::min(at, file.size()), size));
}

using Places = std::vector<std::pair<uint64_t, size_t>>;  // by handle

Places placesIn(std::string_view map) {
  Places places;
  for (size_t at = 0; at + 2 < map.size();) {
    const size_t size = size_t(uint8_t(map[at])) << 8 | uint8_t(map[at + 1]), end = std::min(at + size, map.size());
    if (size <= 2) break;
    const auto distance = [&](int lowest) {  // bits of the last byte
      int64_t value = 0;
      int shift = 0;
      for (; at < end && map[at] & 0x80 && shift < 56; shift += 7) value |= int64_t(map[at++] & 0x7F) << shift;
      const int last = at < end ? map[at++] : 0;
      value |= int64_t(last & ((1 << lowest) - 1)) << shift;
      return last >> lowest & 1 ? -value : value;
    };
    uint64_t handle = 0;
    int64_t place = 0;
    for (at += 2; at < end;) {
      handle += uint64_t(distance(7));
      places.emplace_back(handle, place += distance(6));
    }
    at += 2;  // the checksum
  }
  if (!std::ranges::is_sorted(places)) std::ranges::sort(places);
  return places;
}

}  // namespace

static bool isUnknown(const OdDbObject& object) {
  const OdString& type = object.isA()->dxfName();
  return type == L"ACAD_PROXY_ENTITY" || object.isA() == OdDbProxyObject::desc();
}

// The reading package takes an exact colour for the transparency, and this for the colour.
static bool isMixedUp(const OdDbEntity& entity) {
  return entity.transparency().serializeOut() >> 24 == uint32_t(OdCmEntityColor::kByColor);
}

static const OdResBufList* keptGroups(const OdDbObject& object) {
  if (isUnknown(object)) return &ProxyHolder::of(object)->proxyContent().groups;
  const ObjectExtras* extras = ObjectAccess::extrasIfAny(object);
  if (!extras || !extras->foreign) return nullptr;
  const auto part = std::ranges::find(extras->foreign->parts, referenceMarker, &ForeignGroups::Part::marker);
  return part == extras->foreign->parts.end() ? nullptr : &part->others;
}

static void keepGroups(OdDbObject& object, const OdResBufList& groups) {
  if (auto* proxy = dynamic_cast<ProxyHolder*>(&object)) {
    OdResBufList& known = proxy->proxyContent().groups;
    known.insert(known.end(), groups.begin(), groups.end());
  } else if (!groups.empty()) {
    auto foreign = std::make_shared<ForeignGroups>();
    foreign->parts.push_back({referenceMarker, {}, groups});
    ObjectAccess::extras(object).foreign = std::move(foreign);
  }
}

void keepBits(OdDbDatabase& drawing, std::string_view file) {
  const auto version = OdDb::DwgVersion(drawing.state().sharedVersion);
  if (version < OdDb::k2000) return;
  OdDbObjectIdArray kept, mixedUp;
  drawing.state().slots.forEach([&](OdDbStub& slot) {
    const bool mayBeTable = version >= OdDb::k2010 && slot.object && slot.object->isA()->dxfName() == L"INSERT";
    if (slot.isErased()) return;
    if (mayBeTable || isUnknown(*slot.object)) kept.append(OdDbObjectId(&slot));
    const auto* entity = castTo<OdDbEntity>(slot.object);
    if (entity && isMixedUp(*entity)) mixedUp.append(OdDbObjectId(&slot));
  });
  if (kept.isEmpty() && mixedUp.isEmpty()) return;
  const auto part = [&](std::string_view name) {
    return version == OdDb::k2007 ? partOfCodedPages(file, name) : partOfPages(file, name);
  };
  const bool isPaged = version >= OdDb::k2004;
  const std::string unpacked = isPaged ? part("AcDb:AcDbObjects") : std::string();
  const std::string_view objects = isPaged ? std::string_view(unpacked) : file;
  const Places places = placesIn(isPaged ? part("AcDb:Handles") : objectMapOf(file));
  const auto placeOf = [&](OdDbObjectId id) {
    const auto at = std::ranges::lower_bound(places, uint64_t(id.handle()), {}, &Places::value_type::first);
    return at != places.end() && at->first == uint64_t(id.handle()) ? std::optional(at->second) : std::nullopt;
  };
  const Unrecorded reading(&drawing);
  for (OdDbObjectId id : kept) {
    const std::optional<size_t> place = placeOf(id);
    if (!place) continue;
    const auto object = open<OdDbObject>(id);
    const Kind kind = !isUnknown(*object)                ? Kind::kReference
                      : castTo<OdDbEntity>(object.get()) ? Kind::kEntity
                                                         : Kind::kObject;
    const OdResBufList groups = groupsOf(objects, *place, version, drawing, kind);
    if (!groups.empty()) keepGroups(*open<OdDbObject>(id, OdDb::kForWrite), groups);
  }
  for (OdDbObjectId id : mixedUp) {
    const std::optional<size_t> place = placeOf(id);
    std::optional<Frame> frame = place ? frameAt(objects, *place, version, true) : std::nullopt;
    Look look;
    if (!frame || !passHead(frame->in, version, true, &look) || !look.color || !look.transparency) continue;
    const auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
    entity->setColor(OdCmEntityColor(uint32_t(look.color)), false);
    entity->setTransparency(OdCmTransparency(uint32_t(look.transparency)), false);
  }
}

static std::span<const DxfItem> keptGroups(const BufferedObject& object) {
  const auto isMark = [](const DxfItem& item) { return item.group == 102 && textOf(item) == "{DWG_BITS"; };
  const auto mark = std::ranges::find_if(object.items, isMark);
  return mark == object.items.end() ? std::span<const DxfItem>()
                                    : std::span<const DxfItem>(mark + 1, object.items.end());
}

static int numberOf(OdDb::DwgVersion version) { return version == OdDb::kShared ? OdDb::k2000 : version; }

bool hasKeptBits(const OdDbObject& object, OdDb::DwgVersion version) {
  const OdResBufList* groups = keptGroups(object);
  if (!groups) return false;
  const auto mark = std::ranges::find(*groups, OdResBuf(102, OdString(keptBitsMark)));
  return mark != groups->end() && mark[1].integer() == numberOf(version);
}

bool hasKeptBits(const BufferedObject& object, OdDb::DwgVersion version) {
  const auto groups = keptGroups(object);
  return !groups.empty() && groups.front().integer == numberOf(version);
}

int typeOfKept(const BufferedObject& object) {
  const auto groups = keptGroups(object);
  return groups.size() < 2 ? 0 : int(groups[1].integer);
}

bool isKeptTable(const BufferedObject& object) {
  const auto groups = keptGroups(object);
  const auto rotation = std::ranges::find(groups, rotationGroup, &DxfItem::group);
  constexpr double tolerance = 1e-9;
  return object.type == "INSERT" && rotation != groups.end() &&
         std::abs(rotation->real[0] - object.real(50)) < tolerance;
}

void writeKeptTable(DwgObject& object) {
  writeDwgInsert(object);
  writeKeptBits(object);
}

void writeKeptBits(DwgObject& object) {
  BitOutput streams[2];  // the values and the texts
  BitOutput* next = streams;
  int64_t left = 0;
  for (const DxfItem& item : keptGroups(object.from).subspan(1)) {
    if (item.group == 102) break;
    if (item.group == 90) {
      left = item.integer;
      if (next == std::end(streams)) break;
      ++next;
    } else if (item.group == 310) {
      for (char byte : textOf(item)) {
        const int count = int(std::clamp<int64_t>(left, 0, 8));
        next[-1].bits(uint8_t(byte) >> (8 - count), count);
        left -= count;
      }
    } else if (item.group == nearGroup) {
      object.nearReference(uint64_t(item.integer));
    } else {
      const auto kind = std::ranges::find(groupsOfCodes, item.group, &std::pair<int, int>::second);
      if (kind != std::end(groupsOfCodes)) object.reference(kind->first, uint64_t(item.integer));
    }
  }
  object.data.append(streams[0]);
  object.appendTexts(streams[1]);
}
