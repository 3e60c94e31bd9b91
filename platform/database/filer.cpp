#include "database/filer.h"

#include <charconv>
#include <cstring>
#include <random>

#include "database/dictionary.h"
#include "database/files/dxf_format.h"
#include "database/symbol_tables.h"

Reference referenceOfGroup(int group) {
  if (group >= 330 && group <= 339) return Reference::kSoftPointer;
  if ((group >= 340 && group <= 349) || (group >= 390 && group <= 399)) return Reference::kHardPointer;
  if (group >= 350 && group <= 359) return Reference::kSoftOwner;
  if (group >= 360 && group <= 369) return Reference::kHardOwner;
  return Reference::kNone;
}

void OdDbDxfFiler::wrColor(const OdCmColor& color, int indexGroup) {
  const int shift = indexGroup - 62;
  writeInteger(indexGroup, color.colorIndex());
  if (color.isByColor()) writeInteger(420 + shift, color.rgb());
  if (color.hasBookName()) writeString(430 + shift, color.getDictionaryKey());
}

void OdDbDxfFiler::wrResBuf(const OdResBuf& item) {
  struct {
    OdDbDxfFiler& filer;
    int group;
    void operator()(std::monostate) const {}
    void operator()(int64_t v) const { filer.writeInteger(group, v); }
    void operator()(double v) const { filer.writeDouble(group, v); }
    void operator()(const OdGePoint3d& v) const { filer.writePoint3d(group, v); }
    void operator()(const OdString& v) const { filer.writeString(group, v); }
    void operator()(const ads_name& v) const {
      const OdDbObjectId id(reinterpret_cast<OdDbStub*>(intptr_t(v.word[0])));
      group == 2 ? filer.writeName(group, id) : filer.writeObjectId(group, id);  // a block name
    }
    void operator()(const std::vector<uint8_t>& v) const { filer.writeBytes(group, v); }
  } write{*this, item.type};
  std::visit(write, item.value);
}

void OdDbDxfFiler::wrResBufs(const OdResBufList& items) {
  for (const OdResBuf& item : items) wrResBuf(item);
}

size_t memoryFor(std::span<const DxfItem> items) {
  constexpr size_t object = 1000, copies = 5;  // temporary copies of the groups during processing
  size_t size = items.size() * sizeof(OdResBuf);
  for (const DxfItem& item : items) size += item.length * (item.kind == DxfItem::kText ? sizeof(wchar_t) : 1);
  return object + copies * size;
}

// Collision-resistant hash: a polynomial modulo a prime, evaluated at a random point. Files can't contain different
// groups with the same hash on purpose.
void GroupHash::add(std::span<const DxfItem> items) {
  constexpr uint64_t prime = (uint64_t(1) << 61) - 1;
  static const uint64_t place = uint64_t(std::random_device()()) << 28 ^ std::random_device()();
  const auto add = [&](uint32_t word) {
    const auto next = static_cast<unsigned __int128>(sum_) * place + word;
    sum_ = (uint64_t(next) & prime) + uint64_t(next >> 61);
    if (sum_ >= prime) sum_ -= prime;
  };
  for (const DxfItem& item : items) {
    const bool hasBytes = item.kind == DxfItem::kText || item.kind == DxfItem::kBytes || item.kind == DxfItem::kHex;
    const char* bytes = hasBytes ? item.text : reinterpret_cast<const char*>(item.real);
    size_t left = hasBytes ? item.length : sizeof(double) * (item.kind == DxfItem::kPoint ? item.length : 1);
    add(uint32_t(item.group));
    add(uint32_t(left));
    for (uint32_t word; left >= sizeof word; bytes += sizeof word, left -= sizeof word) {
      std::memcpy(&word, bytes, sizeof word);
      add(word);
    }
    for (; left; --left) add(uint8_t(*bytes++));
  }
}

void OdDbDxfFiler::readFrom(std::span<DxfItem> items) {
  begin_ = next_ = item_ = items.data();
  end_ = begin_ + items.size();
  classesWithoutMarker_ = 0;
  lastWithoutMarker_.clear();
  hasMarkers_ = std::any_of(begin_, end_, [](const DxfItem& item) { return item.group == 100; });
}

static bool isMarker(const DxfItem& item, std::wstring_view name) {
  return item.group == 100 && item.kind == DxfItem::kText && item.length == name.size() &&
         std::equal(name.begin(), name.end(), item.text, [](wchar_t a, char b) { return a == wchar_t(b); });
}

bool OdDbDxfFiler::atSubclassData(std::wstring_view name) {
  if (!hasMarkers_) {
    // Without markers each class reads all groups, but only once if it is called repeatedly. The limit ends loops that
    // read one class after another.
    constexpr int deepest = 20;
    if (lastWithoutMarker_ == name || ++classesWithoutMarker_ > deepest) return false;
    lastWithoutMarker_ = name;
    next_ = begin_;
    return true;
  }
  for (DxfItem* item = next_; item != end_ && item->group < 1000; ++item) {
    if (!isMarker(*item, name)) continue;  // skips unknown classes and groups that the previous class has left
    item->wasRead = true;
    next_ = item + 1;
    return true;
  }
  return false;
}

void OdDbDxfFiler::forEachMisplaced(std::span<const int> groups, const std::function<void(int)>& take) {
  if (!hasMarkers_) return;
  DxfItem *const next = next_, *own = next;
  while (own != begin_ && own[-1].group != 100) --own;
  const auto isGiven = [&](int group) { return std::ranges::find(groups, group) != groups.end(); };
  // After markers of other programs, these group numbers have other meanings.
  const auto isOurs = [](const DxfItem& marker) {
    return marker.kind == DxfItem::kText && OdRxClass::find(fromUtf8({marker.text, marker.length}));
  };
  const auto isMissing = [&](int group) {
    return std::none_of(own, next, [&](const DxfItem& item) { return item.group == group; });
  };
  if (!isMissing(groups.front()) && next != end_ && !isOurs(*next)) return;
  const auto takeHere = [&](DxfItem& item) {
    item.wasRead = true;  // otherwise the outdated value would be preserved as well
    if (isMissing(item.group)) {
      item_ = &item;
      take(item.group);
    }
  };
  for (DxfItem* item = begin_; item != end_ && item->group != 100; ++item) {
    if (isGiven(item->group)) takeHere(*item);
  }
  bool isBeginning = false;
  for (DxfItem* item = next; item != end_ && item->group < 1000 && item->group != 101; ++item) {
    isBeginning =
        item->group == 100 ? isOurs(*item) : item->group == groups.front() || (isBeginning && isGiven(item->group));
    if (isBeginning && item->group != 100) takeHere(*item);
  }
}

bool OdDbDxfFiler::atEmbeddedObjectStart() {
  if (next_ == end_ || next_->group != 101) return false;
  next_++->wasRead = true;
  return true;
}

int OdDbDxfFiler::nextExtendedItem() {
  while (next_ != end_ && next_->group < 1000) ++next_;
  return next_ == end_ ? 0 : (item_ = next_++)->group;
}

int OdDbDxfFiler::nextItemOfAnyClass() { return next_ == end_ || next_->group >= 1000 ? 0 : (item_ = next_++)->group; }

OdString OdDbDxfFiler::rdString() const {
  item_->wasRead = true;
  switch (item_->kind) {
    case DxfItem::kText: {
      const std::string_view text(item_->text, item_->length);
      if (item_->group != 100 && item_->group != 102) return decodeText(text);
      // Markers and braces are taken literally. Decoding escape sequences in them could produce another marker.
      OdString word;
      size_t done = 0;
      for (size_t at = 0; (at = text.find('\\', at)) != text.npos;) {
        const std::string_view code = text.substr(at++, 3);
        if (code != "\\U+" && code != "\\u+" && code != "\\M+") continue;
        word += decodeText(text.substr(done, at - 1 - done));
        word += L'\\';
        done = at;
      }
      word += decodeText(text.substr(done));
      return word;
    }
    case DxfItem::kInteger:
      return formatText(L"%d", item_->integer);
    case DxfItem::kReal:
      return formatText(L"%.17g", item_->real[0]);
    default:
      return {};
  }
}

OdString OdDbDxfFiler::rdStringInParts(int last) {
  const int part = item_->group;
  std::string text;
  for (;; item_ = next_++) {
    item_->wasRead = true;
    text.append(item_->text, item_->length);
    const int next = item_->group == last || next_ == end_ ? 0 : next_->group;
    if (next != part && next != last) return decodeText(text);
  }
}

int64_t OdDbDxfFiler::rdInt64() const {
  item_->wasRead = true;
  if (item_->kind == DxfItem::kInteger || item_->kind == DxfItem::kHandle) return item_->integer;
  if (item_->kind == DxfItem::kReal) return std::abs(item_->real[0]) < 9e18 ? int64_t(item_->real[0]) : 0;
  int64_t value = 0;
  if (item_->kind == DxfItem::kText) std::from_chars(item_->text, item_->text + item_->length, value);
  return value;
}

// Limits values, since larger ones would soon overflow to infinity. Files contain 2e50 for meaningless points.
static double withinReach(double value) {
  constexpr double farthest = 1e100;
  return std::clamp(value, -farthest, farthest);
}

double OdDbDxfFiler::rdDouble() const {
  item_->wasRead = true;
  if (item_->kind == DxfItem::kReal || item_->kind == DxfItem::kPoint) return withinReach(item_->real[0]);
  if (item_->kind == DxfItem::kInteger) return double(item_->integer);
  double value = 0;
  if (item_->kind == DxfItem::kText) std::from_chars(item_->text, item_->text + item_->length, value);
  return std::isfinite(value) ? value : 0;
}

OdGePoint3d OdDbDxfFiler::rdPoint3d() const {
  if (item_->kind != DxfItem::kPoint) return {rdDouble(), 0, 0};
  item_->wasRead = true;
  return {withinReach(item_->real[0]), withinReach(item_->real[1]), withinReach(item_->real[2])};
}

// Appends the bytes of one group and returns their number.
static size_t appendBytes(const DxfItem& item, std::vector<uint8_t>& bytes) {
  const char *text = item.text, *end = text + item.length;
  const size_t before = bytes.size();
  if (item.kind == DxfItem::kBytes) bytes.insert(bytes.end(), text, end);
  if (item.kind == DxfItem::kHex) {
    for (uint8_t byte = 0; end - text >= 2 && std::from_chars(text, text + 2, byte, 16).ptr == text + 2; text += 2) {
      bytes.push_back(byte);
    }
  }
  return bytes.size() - before;
}

std::vector<uint8_t> OdDbDxfFiler::rdBytes() {
  std::vector<uint8_t> bytes;
  item_->wasRead = true;
  while (appendBytes(*item_, bytes) == kLargestChunk && next_ != end_ && next_->group == item_->group) {
    item_ = next_++;
    item_->wasRead = true;
  }
  return bytes;
}

OdDbHandle OdDbDxfFiler::rdHandle() const {
  item_->wasRead = true;
  if (item_->kind == DxfItem::kId) return OdDbObjectId(item_->id).handle();
  if (item_->kind == DxfItem::kInteger || item_->kind == DxfItem::kHandle) return uint64_t(item_->integer);
  uint64_t value = 0;
  if (item_->kind == DxfItem::kText) std::from_chars(item_->text, item_->text + item_->length, value, 16);
  return value;
}

OdDbObjectId OdDbDxfFiler::rdObjectId() const {
  if (item_->kind != DxfItem::kId) return findHandle(rdHandle());
  item_->wasRead = true;
  return OdDbObjectId(item_->id);
}

OdDbObjectId OdDbDxfFiler::rdName(NameOf what) const {
  if (item_->kind != DxfItem::kText) return rdObjectId();
  item_->wasRead = true;
  return findName(what, {item_->text, item_->length});
}

void OdDbDxfFiler::rdColor(OdCmColor& color) const {
  const int group = item_->group;
  if (group < 100) {
    color = OdCmEntityColor::fromIndex(rdInt16());
  } else if (group < 430) {
    const uint32_t rgb = rdUInt32();
    color = OdCmEntityColor(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb));
  } else {
    color.setNamesFromDictionaryKey(rdString());
  }
}

// Values aren't limited here, as they may be data of other programs.
OdResBuf OdDbDxfFiler::rdResBuf() {
  OdResBuf result(item_->group);
  item_->wasRead = true;
  switch (item_->kind) {
    case DxfItem::kInteger:
      result.value = rdInt64();
      break;
    case DxfItem::kReal:
      result.value = item_->real[0];
      break;
    case DxfItem::kPoint:
      result.value = OdGePoint3d(item_->real[0], item_->real[1], item_->real[2]);
      break;
    case DxfItem::kText:
      result.value = rdString();
      break;
    case DxfItem::kBytes:
    case DxfItem::kHex:
      result.value = rdBytes();
      break;
    case DxfItem::kHandle:
    case DxfItem::kId:
      result.value = ads_name{{rdObjectId().asOldId(), 0}};
      break;
  }
  return result;
}

void OdDbDxfFiler::rdResBufs(OdResBufList& list) {
  const bool isPair = item_->kind == DxfItem::kPoint && item_->length == 2 && isFirstAxis(item_->group);
  if (!isPair) return list.push_back(rdResBuf());
  const OdGePoint3d point = rdPoint3d();
  list.emplace_back(item_->group, OdResBuf::Value(point.x));
  list.emplace_back(item_->group + 10, OdResBuf::Value(point.y));
}

OdString OdDbDxfFiler::decodeText(std::string_view text) const { return fromUtf8(text); }
OdDbObjectId OdDbDxfFiler::findHandle(OdDbHandle) const { return {}; }
OdDbObjectId OdDbDxfFiler::findName(NameOf, std::string_view) const { return {}; }

void OdDbDxfFiler::writeName(int group, OdDbObjectId value) { writeString(group, nameOfObject(value)); }

OdString nameOfObject(OdDbObjectId id) {
  const auto object = open<OdDbObject>(id, OdDb::kForRead, kOpenErased);
  if (!object) return {};
  if (const auto* record = castTo<OdDbSymbolTableRecord>(object.get())) return record->getName();
  const auto dictionary = open<OdDbDictionary>(object->ownerId());
  return dictionary ? dictionary->nameAt(id) : OdString();
}

void OdDbDwgFiler::writePart(const OdDbObject& part) {
  if (part.objectId()) wrHardOwnershipId(part.objectId());
}

void OdDbDwgFiler::writeObjectId(int group, OdDbObjectId value) {
  if (value.isNull()) return;
  switch (referenceOfGroup(group)) {
    case Reference::kSoftPointer:
      return wrSoftPointerId(value);
    case Reference::kHardPointer:
      return wrHardPointerId(value);
    case Reference::kSoftOwner:
      return wrSoftOwnershipId(value);
    case Reference::kHardOwner:
      return wrHardOwnershipId(value);
    case Reference::kNone:
      return;
  }
}
