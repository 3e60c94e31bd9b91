#include "database/files/dwg_source.h"

#include <cmath>

#include "core/color.h"

// ---- Groups ----

void GroupList::clear() {
  items.clear();
  if (chunks_.size() > 1) chunks_.resize(1);
  next_ = chunks_.empty() ? nullptr : chunks_.front().get();
  left_ = firstSize_;
}

char* GroupList::room(size_t size) {
  constexpr size_t usual = 1 << 16;
  if (size > left_) {
    left_ = std::max(size, usual);
    next_ = chunks_.emplace_back(std::make_unique_for_overwrite<char[]>(left_)).get();
    if (chunks_.size() == 1) firstSize_ = left_;
  }
  left_ -= size;
  return std::exchange(next_, next_ + size);
}

std::string_view GroupList::keep(std::string_view text) {
  char* const kept = room(text.size());
  text.copy(kept, text.size());
  return {kept, text.size()};
}

void GroupList::point(int group, const double* axes, int count) {
  DxfItem& item = add(group, DxfItem::kPoint);
  std::copy_n(axes, count, item.real);
  item.length = uint32_t(count);
}

void GroupList::words(int group, DxfItem::Kind kind, std::string_view kept) {
  DxfItem& item = add(group, kind);
  item.text = kept.data();
  item.length = uint32_t(std::min<size_t>(kept.size(), UINT32_MAX));
}

void GroupList::addBit(int group, int bit) {
  for (size_t i = items.size(); i-- && items[i].group != 100;) {
    if (items[i].group == group) return void(items[i].integer |= bit);
  }
  integer(group, bit);
}

// ---- Streams ----

void DwgSource::setStreams(std::string_view file, size_t referencesAt, size_t end) {
  references = {file, referencesAt, end};
  size_t dataEnd = referencesAt;
  if (since(OdDb::k2007) && dataEnd > data.at()) {
    // Read from the end: whether there are texts, and how many bits they take.
    const auto sizeAt = [&](size_t at) { return size_t(BitInput(file, at, at + 16).int16()); };
    const bool hasTexts = BitInput(file, --dataEnd, referencesAt).bit();
    if (hasTexts && dataEnd >= data.at() + 16) {
      size_t size = sizeAt(dataEnd -= 16);
      if (size & 0x8000 && dataEnd >= data.at() + 16) size = (size & 0x7FFF) | sizeAt(dataEnd -= 16) << 15;
      size = std::min(size, dataEnd - data.at());
      texts = {file, dataEnd - size, dataEnd};
      dataEnd -= size;
    }
  }
  data = {file, data.at(), dataEnd};
}

std::string_view DwgSource::wideText(BitInput& from, size_t units) {
  units = std::min(units, from.left() / 16 + 1);  // one too many shows that data are missing
  char* const begin = groups.room(3 * units);
  char* out = begin;
  const auto put = [&](unsigned value) { *out++ = char(value); };
  for (unsigned high = 0; units; --units) {
    const unsigned unit = from.int16();
    const bool isHigh = unit >> 10 == 0xD800 >> 10, isLow = unit >> 10 == 0xDC00 >> 10;
    if (isLow && high) {
      out -= 3;
      const unsigned letter = 0x10000 + ((high & 0x3FF) << 10 | (unit & 0x3FF));
      for (int shift = 18; shift >= 0; shift -= 6)
        put(shift == 18 ? 0xF0 | letter >> 18 : 0x80 | (letter >> shift & 63));
    } else if (unit < 0x80) {
      if (unit) put(unit);
    } else if (unit < 0x800) {
      put(0xC0 | unit >> 6);
      put(0x80 | (unit & 63));
    } else {
      const unsigned letter = isHigh || isLow ? 0xFFFD : unit;  // half a letter
      for (int shift = 12; shift >= 0; shift -= 6)
        put(shift == 12 ? 0xE0 | letter >> 12 : 0x80 | (letter >> shift & 63));
    }
    high = isHigh ? unit : 0;
  }
  return {begin, size_t(out - begin)};
}

std::string_view DwgSource::bytes(BitInput& from, size_t size) {
  if (size > from.left() / 8) {
    from.skip(SIZE_MAX);
    return {};
  }
  char* const begin = groups.room(size);
  from.bytes(begin, size);
  return {begin, size};
}

std::string_view DwgSource::plainText(BitInput& from, size_t size) {
  const std::string_view text = bytes(from, size);
  return text.substr(0, text.find('\0'));
}

std::string_view DwgSource::text() {
  if (since(OdDb::k2007)) return wideText(texts, uint16_t(texts.shortInt16()));
  return plainText(data, uint16_t(data.shortInt16()));
}

// A colour: its index, and the exact colour and names if it has them.
void DwgSource::color(int group, BitInput& from) {
  enum { kNamed = 1, kInBook = 2 };
  const int64_t index = from.shortInt16();
  const OdCmEntityColor color{uint32_t(from.shortInt32())};
  const unsigned names = from.byte();
  const std::string_view name = names & kNamed ? text() : std::string_view();
  const std::string_view book = names & kInBook ? text() : std::string_view();
  if (!group) return;
  groups.integer(group, index && color.isByColor() ? index : color.colorIndex());
  if (!color.isByColor()) return;
  constexpr int background = 70, firstOfDimension = 176, lastOfDimension = 178;
  if (group == background) return;
  if (group >= firstOfDimension && group <= lastOfDimension)
    return groups.integer(group + exactDimensionColorGroup, int32_t(color.color()));
  groups.integer(group + exactColorGroup, color.rgb());
  if (name.empty() && book.empty()) return;
  char* const both = groups.room(book.size() + 1 + name.size());
  char* end = std::copy(book.begin(), book.end(), both);
  if (!book.empty()) *end++ = '$';
  end = std::copy(name.begin(), name.end(), end);
  groups.text(group + colorNameGroup, {both, size_t(end - both)});
}
