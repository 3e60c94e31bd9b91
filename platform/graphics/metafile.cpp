/*
 * Turns metafile bytes into a list of enhanced records and follows the drawing state while a
 * caller goes through them. Enhanced files are cut into records directly, whereas placeable and
 * clipboard files lose their outer header and pass through Translator, which rebuilds the 16-bit
 * records with Building. The MetafileRecord accessors and MetafileState::play() then read fixed
 * byte offsets, so the field order and widths written by Translator must match them. Records have
 * to be played in file order, because objects, the selection and the saved states build up from
 * one record to the next.
 */
#include "graphics/metafile.h"

#include <cstring>

#include "core/bytes.h"
#include "core/code_page.h"

namespace {

// Copies the value as it lies in memory, so the type of the argument decides how wide the field
// becomes. Callers cast where the width matters.
template <class T>
void append(std::string& bytes, T value) {
  bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

bool isOneOf(int type, std::initializer_list<int> types) {
  return std::find(types.begin(), types.end(), type) != types.end();
}

// Builds an enhanced record from its values.
class Building {
 public:
  explicit Building(int type) {
    record_.type = type;
    append(record_.bytes, int32_t(type));
    // Room for the size, which done() fills in.
    append(record_.bytes, int32_t(0));
  }
  template <class T>
  Building& add(T value) {
    append(record_.bytes, value);
    return *this;
  }
  Building& bounds() {  // always empty, because readers don't need them
    record_.bytes.append(16, '\0');
    return *this;
  }
  // The padding comes first, so that the size stored at byte 4 includes it. The record is moved
  // out, which means that a Building can be finished only once.
  MetafileRecord done() {
    while (record_.bytes.size() % 4) record_.bytes += '\0';
    const auto size = uint32_t(record_.bytes.size());
    std::memcpy(record_.bytes.data() + 4, &size, sizeof size);
    return std::move(record_);
  }

 private:
  MetafileRecord record_;
};

// 16-bit records
// ---------------------------------------------------------------------------------------------------------------------

enum ShortRecord : int {
  META_SAVEDC = 0x001E,
  META_SETBKMODE = 0x0102,
  META_SETMAPMODE = 0x0103,
  META_RESTOREDC = 0x0127,
  META_SELECTOBJECT = 0x012D,
  META_SETTEXTALIGN = 0x012E,
  META_DELETEOBJECT = 0x01F0,
  META_SETTEXTCOLOR = 0x0209,
  META_SETWINDOWORG = 0x020B,
  META_SETWINDOWEXT = 0x020C,
  META_SCALEWINDOWEXT = 0x0410,
  META_LINETO = 0x0213,
  META_MOVETO = 0x0214,
  META_CREATEPENINDIRECT = 0x02FA,
  META_CREATEFONTINDIRECT = 0x02FB,
  META_CREATEBRUSHINDIRECT = 0x02FC,
  META_POLYGON = 0x0324,
  META_POLYLINE = 0x0325,
  META_ELLIPSE = 0x0418,
  META_RECTANGLE = 0x041B,
  META_TEXTOUT = 0x0521,
  META_POLYPOLYGON = 0x0538,
  META_ROUNDRECT = 0x061C,
  META_ARC = 0x0817,
  META_PIE = 0x081A,
  META_CHORD = 0x0830,
  META_EXTTEXTOUT = 0x0A32,
};
constexpr int pictures[] = {0x0940, 0x0B41, 0x0D33, 0x0F43};
// Other functions that create an object with an index: palette, pattern brushes, bitmaps, region.
constexpr int otherCreators[] = {0x00F7, 0x01F9, 0x0142, 0x02FD, 0x06FE, 0x06FF};

class Translator {
 public:
  explicit Translator(std::vector<MetafileRecord>& out) : out_(out) {}

  bool hasEnd = false;

  // `bits` contains the header and records. `extent` is used if no record sets the size.
  bool translate(std::string_view bits, CSize extent) {
    // Sizes in the 16-bit format count words of 2 bytes. The header takes at least 9 words, 18
    // bytes, and tells by its own size where the first record begins.
    const size_t header = size_t(valueAt<uint16_t>(bits, 2)) * 2;
    if (header < 18 || header > bits.size()) return false;
    const size_t start = out_.size();
    bool hasExtent = false;
    // Each record starts with a 4-byte size and a 2-byte function, and the size includes these 6
    // bytes. A smaller size is damaged, and 0 would keep the loop from advancing. The records
    // translated before a damaged one are kept.
    for (size_t at = header; at + 6 <= bits.size();) {
      const size_t size = size_t(valueAt<uint32_t>(bits, at)) * 2;
      const int function = valueAt<uint16_t>(bits, at + 4);
      hasEnd = function == 0;
      if (size < 6 || size > bits.size() - at || hasEnd) break;
      hasExtent |= function == META_SETWINDOWEXT;
      record(function, bits.substr(at + 6, size - 6));
      at += size;
    }
    // The extent goes in front of the translated records, because it has to be in effect before
    // the first of them draws.
    if (!hasExtent && extent.cx && extent.cy)
      out_.insert(out_.begin() + long(start), Building(EMR_SETWINDOWEXTEX).add(extent.cx).add(extent.cy).done());
    return true;
  }

 private:
  void put(Building&& building) { out_.push_back(building.done()); }

  // Takes the lowest free index before a new one, since the file refers to objects by the slots
  // that this rule gives them. After three creations the enhanced indexes 1 to 3 are in use;
  // deleting 16-bit index 1 puts 1 into free_, and the next object gets 2 instead of 4.
  int newPlace() {
    // enhanced object indexes start at 1
    return free_.empty() ? ++places_ : free_.extract(free_.begin()).value() + 1;
  }

  // Copies `count` pairs of 16-bit coordinates, starting at byte `from`. They end up at byte 28 of
  // the record, behind bounds and count, where figures() expects them.
  void points(int type, std::string_view p, size_t from, int count) {
    Building b(type);
    b.bounds().add(int32_t(count));
    for (int i = 0; i < 2 * count; ++i) b.add(valueAt<int16_t>(p, from + size_t(i) * 2));
    put(std::move(b));
  }

  void text(int x, int y, std::string_view letters) {
    // The letters are decoded here, because only the translator knows the code page of the
    // selected font. The fields before them take 76 bytes, hence the offset 76. MetafileRecord
    // finds the position at byte 36, the number of letters at 44 and the offset at 48. The final 0
    // means that there is no table of letter distances.
    const OdString decoded = CodePage(page_).decode(letters);
    Building b(EMR_EXTTEXTOUTW);
    b.bounds().add(int32_t(1)).add(1.f).add(1.f).add(int32_t(x)).add(int32_t(y));
    b.add(int32_t(decoded.size())).add(int32_t(76)).add(int32_t(0)).bounds().add(int32_t(0));
    for (wchar_t c : decoded) b.add(uint16_t(c));
    put(std::move(b));
  }

  void record(int function, std::string_view p) {
    // Both take an index in 16-bit words: n(i) is a signed parameter widened to 32 bits, and
    // color(i) covers the words i and i + 1.
    const auto n = [p](size_t index) { return int32_t(valueAt<int16_t>(p, index * 2)); };
    const auto color = [p](size_t index) { return valueAt<uint32_t>(p, index * 2); };
    // The corners must come first in the enhanced record, although they are stored after the
    // `extra` parameters. For an arc, words 7 to 4 give left, top, right and bottom, and words 3
    // to 0 give the start and end points with x before y.
    const auto box = [&](int type, size_t extra) {  // the parameters are in reverse order
      Building b(type);
      for (size_t i = extra + 4; i-- > extra;) b.add(n(i));
      for (size_t i = extra; i-- > 0;) b.add(n(i));
      put(std::move(b));
    };
    switch (function) {
      case META_SAVEDC:
        return put(Building(EMR_SAVEDC));
      case META_RESTOREDC:
        return put(std::move(Building(EMR_RESTOREDC).add(n(0))));
      case META_SETBKMODE:
        return put(std::move(Building(EMR_SETBKMODE).add(n(0))));
      case META_SETMAPMODE:
        return put(std::move(Building(EMR_SETMAPMODE).add(n(0))));
      case META_SETTEXTALIGN:
        return put(std::move(Building(EMR_SETTEXTALIGN).add(n(0))));
      case META_SETTEXTCOLOR:
        return put(std::move(Building(EMR_SETTEXTCOLOR).add(color(0))));
      case META_SETWINDOWORG:
        return put(std::move(Building(EMR_SETWINDOWORGEX).add(n(1)).add(n(0))));
      case META_SETWINDOWEXT:
        return put(std::move(Building(EMR_SETWINDOWEXTEX).add(n(1)).add(n(0))));
      case META_SCALEWINDOWEXT:
        return put(Building(EMR_SCALEWINDOWEXTEX));  // not supported, only reported
      case META_MOVETO:
        return put(std::move(Building(EMR_MOVETOEX).add(n(1)).add(n(0))));
      case META_LINETO:
        return put(std::move(Building(EMR_LINETO).add(n(1)).add(n(0))));
      case META_POLYGON:
      case META_POLYLINE:
        return points(function == META_POLYGON ? EMR_POLYGON16 : EMR_POLYLINE16, p, 2,
                      std::clamp(n(0), 0, int(p.size() / 4)));
      case META_POLYPOLYGON: {
        // Limits a damaged number of figures to what the record could hold, so that the loops
        // below stay short.
        const int figures = std::clamp(n(0), 0, int(p.size() / 2));
        int all = 0;
        for (int i = 1; i <= figures; ++i) all += std::max(n(size_t(i)), 0);
        // If the counts promise more points than there is data, the whole record is dropped, since
        // the figures could no longer be told apart reliably.
        if (size_t(all) > p.size() / 4) return;
        Building b(EMR_POLYPOLYGON16);
        b.bounds().add(int32_t(figures)).add(int32_t(all));
        for (int i = 1; i <= figures; ++i) b.add(std::max(n(size_t(i)), 0));
        // The points follow the number of figures and the counts, so the first coordinate is in
        // word 1 + figures.
        for (int i = 0; i < 2 * all; ++i) b.add(int16_t(n(size_t(1 + figures + i))));
        return put(std::move(b));
      }
      case META_RECTANGLE:
        return box(EMR_RECTANGLE, 0);
      case META_ELLIPSE:
        return box(EMR_ELLIPSE, 0);
      case META_ROUNDRECT:
        return box(EMR_ROUNDRECT, 2);
      case META_ARC:
        return box(EMR_ARC, 4);
      case META_PIE:
        return box(EMR_PIE, 4);
      case META_CHORD:
        return box(EMR_CHORD, 4);
      case META_TEXTOUT: {
        const size_t length = std::min(size_t(std::max(n(0), 0)), p.size() - std::min<size_t>(2, p.size()));
        // The letters are padded to whole words, and y and x come after them. Five letters fill
        // words 1 to 3, so y is word 4 and x is word 5.
        const size_t after = 1 + (length + 1) / 2;
        return text(n(after + 1), n(after), p.substr(std::min<size_t>(2, p.size()), length));
      }
      case META_EXTTEXTOUT: {
        const size_t start = std::min<size_t>(n(3) & 6 ? 16 : 8, p.size());  // may be preceded by a rectangle
        return text(n(1), n(0), p.substr(start, size_t(std::max(n(2), 0))));
      }
      case META_SELECTOBJECT:
        // Just fonts have an entry in pages_. Selecting a pen or brush therefore leaves the code
        // page for the following texts unchanged.
        if (auto page = pages_.find(n(0)); page != pages_.end()) page_ = page->second;
        return put(std::move(Building(EMR_SELECTOBJECT).add(n(0) + 1)));
      case META_DELETEOBJECT:
        // Only an index that was handed out can become free again; otherwise newPlace() would
        // return numbers the file never used. Deleting the same index twice has no further effect,
        // because free_ is a set.
        if (n(0) >= 0 && n(0) < places_) free_.insert(n(0));
        pages_.erase(n(0));
        return put(std::move(Building(EMR_DELETEOBJECT).add(n(0) + 1)));
      case META_CREATEPENINDIRECT:
        return put(std::move(Building(EMR_CREATEPEN).add(newPlace()).add(n(0)).add(n(1)).add(n(2)).add(color(3))));
      case META_CREATEBRUSHINDIRECT:
        return put(std::move(Building(EMR_CREATEBRUSHINDIRECT).add(newPlace()).add(n(0)).add(color(1)).add(n(3))));
      case META_CREATEFONTINDIRECT: {
        // The fields keep their order but the first five grow from 16 to 32 bits. The character
        // set is byte 13 here and byte 35 in the enhanced record.
        const int place = newPlace();
        Building b(EMR_EXTCREATEFONTINDIRECTW);
        b.add(place);
        for (size_t i = 0; i < 5; ++i) b.add(n(i));                      // height to weight
        for (size_t i = 10; i < 18; ++i) b.add(valueAt<uint8_t>(p, i));  // italic to pitch
        const auto known = std::ranges::find(metafileCharsets, valueAt<uint8_t>(p, 13), &MetafileCharset::charset);
        const OdString page = formatText(L"ANSI_%d", known == std::end(metafileCharsets) ? 1252 : known->page);
        // Stored under the 16-bit index, which is one less than the enhanced one, because
        // META_SELECTOBJECT looks it up that way. An unknown character set is read as code page
        // 1252.
        pages_[place - 1] = page;
        std::string_view face = p.substr(std::min<size_t>(18, p.size()));
        face = face.substr(0, face.find('\0'));
        const OdString name = CodePage(page).decode(face);
        // The enhanced record has a fixed field of 32 letters for the name, so a shorter name is
        // filled up with zeros.
        for (size_t i = 0; i < 32; ++i) b.add(uint16_t(i < name.size() ? name[i] : 0));
        return put(std::move(b));
      }
      default:
        // These objects aren't translated, but they occupy an index. Without this, every object
        // created later would get a number that is too low, and selections would pick the wrong
        // one.
        if (std::find(std::begin(otherCreators), std::end(otherCreators), function) != std::end(otherCreators))
          newPlace();
        // Images aren't supported, only reported.
        if (std::ranges::count(pictures, function)) put(Building(EMR_STRETCHDIBITS));
    }
  }

  std::vector<MetafileRecord>& out_;
  int places_ = 0;  // number of object indexes in use
  std::set<int> free_;
  std::map<int, OdString> pages_;  // code page per font
  OdString page_ = L"ANSI_1252";
};

}  // namespace

int32_t MetafileRecord::number(size_t offset) const { return valueAt<int32_t>(bytes, offset); }
int16_t MetafileRecord::shortNumber(size_t offset) const { return valueAt<int16_t>(bytes, offset); }

bool MetafileRecord::isClosed() const {
  return isOneOf(type, {EMR_POLYGON, EMR_POLYPOLYGON, EMR_POLYGON16, EMR_POLYPOLYGON16});
}

std::vector<std::vector<CPoint>> MetafileRecord::figures() const {
  const bool several = isOneOf(type, {EMR_POLYPOLYLINE, EMR_POLYPOLYGON, EMR_POLYPOLYLINE16, EMR_POLYPOLYGON16});
  // This relies on the numbering: of the types that pass the check below, all with 16-bit
  // coordinates are numbered from EMR_POLYBEZIER16 upwards, and all with 32-bit ones are below.
  const bool isShort = type >= EMR_POLYBEZIER16;
  if (!several &&
      !isOneOf(type, {EMR_POLYBEZIER, EMR_POLYGON, EMR_POLYLINE, EMR_POLYBEZIERTO, EMR_POLYLINETO, EMR_POLYBEZIER16,
                      EMR_POLYGON16, EMR_POLYLINE16, EMR_POLYBEZIERTO16, EMR_POLYLINETO16}))
    return {};
  std::vector<size_t> counts;
  size_t at = 28;
  if (several) {
    // With several figures, byte 24 holds their number, byte 28 the total of the points, which
    // isn't needed, and from byte 32 there is one count per figure. The points follow the last
    // count. The limit keeps a damaged number from filling memory.
    const size_t figures = std::min(size_t(uint32_t(number(24))), bytes.size() / 4);
    at = 32;
    for (size_t i = 0; i < figures; ++i, at += 4) counts.push_back(size_t(uint32_t(number(at))));
  } else {
    counts.push_back(size_t(uint32_t(number(24))));
  }
  std::vector<std::vector<CPoint>> out;
  const size_t size = isShort ? 4 : 8;
  for (size_t count : counts) {
    std::vector<CPoint>& figure = out.emplace_back();
    // Stops at the end of the data, whatever the count says. A figure can therefore have fewer
    // points than announced, or none, but it still has its entry in the result.
    for (; count > 0 && at + size <= bytes.size(); --count, at += size)
      figure.push_back(isShort ? CPoint{shortNumber(at), shortNumber(at + 2)} : CPoint{number(at), number(at + 4)});
  }
  return out;
}

CPoint MetafileRecord::point() const {
  const size_t at = type == EMR_EXTTEXTOUTA || type == EMR_EXTTEXTOUTW ? 36 : 8;
  return {number(at), number(at + 4)};
}

OdString MetafileRecord::text() const {
  constexpr int hasNoFrame = 0x100, isNarrow = 0x200;
  const bool isShort = type == EMR_SMALLTEXTOUT;
  if (!isShort && type != EMR_EXTTEXTOUTA && type != EMR_EXTTEXTOUTW) return {};
  const size_t count = size_t(uint32_t(number(isShort ? 16 : 44)));
  // A small text has its letters at byte 36, or at 36 + 16 = 52 if a frame of four 32-bit numbers
  // comes first. The other text records contain the offset themselves.
  const size_t from = !isShort ? size_t(uint32_t(number(48))) : number(20) & hasNoFrame ? 36 : 52;
  const bool isWide = isShort ? !(number(20) & isNarrow) : type == EMR_EXTTEXTOUTW;
  OdString out;
  for (size_t i = 0; i < count; ++i) {
    const size_t at = from + i * (isWide ? 2 : 1);
    if (at >= bytes.size()) break;
    out += isWide ? wchar_t(valueAt<uint16_t>(bytes, at)) : wchar_t(valueAt<uint8_t>(bytes, at));
  }
  return out;
}

std::array<float, 6> MetafileRecord::transform() const {
  std::array<float, 6> out{};
  for (size_t i = 0; i < 6; ++i) out[i] = valueAt<float>(bytes, 8 + 4 * i);
  return out;
}

std::unique_ptr<Metafile> Metafile::readEnhanced(std::string_view file) {
  // The first record must be the header, with the signature at byte 40. The header is also kept as
  // the first of the records.
  if (valueAt<uint32_t>(file, 0) != EMR_HEADER || valueAt<uint32_t>(file, 40) != 0x464D4520) return nullptr;
  auto out = std::make_unique<Metafile>();
  for (size_t at = 0; at + 8 <= file.size();) {
    const size_t size = valueAt<uint32_t>(file, at + 4);
    if (size < 8 || size > file.size() - at) break;
    // The stored size includes the 8 bytes of type and size, so the copied bytes are the complete
    // record and the offsets in the accessors count from its start.
    out->records_.push_back({int(valueAt<uint32_t>(file, at)), std::string(file.substr(at, size))});
    if (out->records_.back().type == EMR_EOF) {
      // Only the end record clears the flag. A file that stops earlier, or has a damaged size,
      // stays marked as cut off and keeps what was read so far.
      out->isCutOff_ = false;
      break;
    }
    at += size;
  }
  return out;
}

std::unique_ptr<Metafile> Metafile::translate(std::string_view bits, CSize extent) {
  auto out = std::make_unique<Metafile>();
  Translator translator(out->records_);
  if (!translator.translate(bits, extent)) return nullptr;
  out->isCutOff_ = !translator.hasEnd;
  return out;
}

std::unique_ptr<Metafile> Metafile::readPlaceable(std::string_view file) {
  constexpr size_t headerSize = 22;
  if (file.size() < headerSize || valueAt<uint32_t>(file, 0) != 0x9AC6CDD7) return nullptr;
  uint16_t sum = 0;
  // The checksum at byte 20 combines the ten words before it by exclusive or.
  for (size_t i = 0; i < 10; ++i) sum ^= valueAt<uint16_t>(file, 2 * i);
  if (sum != valueAt<uint16_t>(file, 20)) return nullptr;
  const auto bound = [file](size_t i) { return int(valueAt<int16_t>(file, 6 + 2 * i)); };
  // The bounds are left, top, right and bottom. From -100 to 900 the width is 1000, and it serves
  // as extent if the records set none.
  return translate(file.substr(headerSize), {bound(2) - bound(0), bound(3) - bound(1)});
}

bool Metafile::isClipboard(std::string_view file) { return valueAt<uint16_t>(file, 0) == 50000; }

std::unique_ptr<Metafile> Metafile::readClipboard(std::string_view file) {
  if (!isClipboard(file)) return nullptr;
  constexpr size_t entrySize = 89, pictureHeader = 8;
  constexpr int metafilePicture = 3;
  for (size_t i = 0, count = valueAt<uint16_t>(file, 2); i < count; ++i) {
    // The directory starts at byte 4. An entry has a 2-byte format, a 4-byte size, a 4-byte offset
    // and a name, 89 bytes together.
    const size_t entry = 4 + entrySize * i;
    if (valueAt<uint16_t>(file, entry) != metafilePicture) continue;
    const size_t size = valueAt<uint32_t>(file, entry + 2), from = valueAt<uint32_t>(file, entry + 6);
    // The offset is checked first, because the subtraction in the second condition would otherwise
    // wrap around. The first metafile entry decides; if it is damaged, later ones aren't tried.
    if (from > file.size() || size > file.size() - from || size < pictureHeader) return nullptr;
    return translate(file.substr(from + pictureHeader, size - pictureHeader),
                     {valueAt<uint16_t>(file, from + 2), valueAt<uint16_t>(file, from + 4)});
  }
  return nullptr;
}

void MetafileState::select(const Object& object) {
  // The variant holds a single kind of object, so one of the three is replaced and the other two
  // stay selected.
  if (auto* p = std::get_if<MetafilePen>(&object)) pen = *p;
  if (auto* b = std::get_if<MetafileBrush>(&object)) brush = *b;
  if (auto* f = std::get_if<MetafileFont>(&object)) font = *f;
}

// Stock objects, which every device has under fixed indexes.
void MetafileState::selectStock(int index) {
  constexpr COLORREF grays[] = {0xFFFFFF, 0xC0C0C0, 0x808080, 0x404040, 0};
  // Brushes 0 to 4 go from white to black and 5 is invisible. Pens 6 and 7 are white and black, 8
  // is invisible, and the fonts all become the default one.
  if (index >= 0 && index <= 4) brush = {0, grays[index]};
  if (index == 5) brush = {1, 0};
  if (index == 6 || index == 7) pen = {0, 1, index == 6 ? 0xFFFFFFu : 0u};
  if (index == 8) pen = {5, 1, 0};
  if (index >= 10 && index <= 17) font = {};
}

void MetafileState::transform(const MetafileRecord& record) {
  using Matrix = std::array<double, 6>;
  // Returns the matrix that applies `a` first and then `b`. The order matters: with a scale of 2
  // and a shift by 10, scaling first gives a shift of 10, while shifting first gives 20.
  const auto then = [](const Matrix& a, const Matrix& b) {
    return Matrix{a[0] * b[0] + a[1] * b[2], a[0] * b[1] + a[1] * b[3],        a[2] * b[0] + a[3] * b[2],
                  a[2] * b[1] + a[3] * b[3], a[4] * b[0] + a[5] * b[2] + b[4], a[4] * b[1] + a[5] * b[3] + b[5]};
  };
  enum { kReset = 1, kBefore, kAfter };
  Matrix given{}, &now = mapping.transform;
  std::ranges::copy(record.transform(), given.begin());
  // The mode follows the six floats, at 8 + 6 * 4 = 32. A record that sets the transform has no
  // mode, and 0 leads to the last case below, which replaces the matrix.
  const int mode = record.type == EMR_MODIFYWORLDTRANSFORM ? record.number(32) : 0;
  now = mode == kReset    ? Matrix{1, 0, 0, 1, 0, 0}
        : mode == kBefore ? then(given, now)
        : mode == kAfter  ? then(now, given)
                          : given;
  // Damaged files may contain NaN or infinity.
  const auto isSound = [](double value) { return std::abs(value) < 1e12; };
  // A comparison with NaN is false, so the test catches it along with infinity and huge values.
  if (!std::ranges::all_of(now, isSound)) now = {1, 0, 0, 1, 0, 0};
}

void MetafileState::play(const MetafileRecord& r) {
  // Meaningful only for records that begin with an object index or, for EMR_RESTOREDC, with a
  // state number. Other cases ignore it.
  const int object = r.number(8);
  switch (r.type) {
    case EMR_SETTEXTCOLOR:
      textColor = COLORREF(r.number(8));
      break;
    case EMR_SETWINDOWORGEX:
      mapping.windowOrigin = r.point();
      break;
    case EMR_SETWINDOWEXTEX:
      // An extent of zero in either direction is ignored and the previous one stays.
      if (const CPoint extent = r.point(); extent.x && extent.y) mapping.windowExtent = extent;
      break;
    case EMR_SETVIEWPORTORGEX:
      mapping.viewportOrigin = r.point();
      break;
    case EMR_SETVIEWPORTEXTEX:
      mapping.viewportExtent = r.point();
      break;
    case EMR_SETMAPMODE:
      mapping.isIsotropic = r.number(8) == 7;
      break;
    case EMR_SETWORLDTRANSFORM:
    case EMR_MODIFYWORLDTRANSFORM:
      transform(r);
      break;
    case EMR_CREATEPEN:
      objects_[object] = MetafilePen{r.number(12), r.number(16), COLORREF(r.number(24))};
      break;
    case EMR_EXTCREATEPEN:
      // An extended pen has four fields for a bitmap between index and style, so its values are 16
      // bytes further on than in EMR_CREATEPEN.
      objects_[object] = MetafilePen{r.number(28), r.number(32), COLORREF(r.number(40))};
      break;
    case EMR_CREATEBRUSHINDIRECT:
      objects_[object] = MetafileBrush{r.number(12), COLORREF(r.number(16))};
      break;
    case EMR_EXTCREATEFONTINDIRECTW: {
      MetafileFont made;
      made.height = r.number(12);
      made.orientation = r.number(24);
      made.weight = r.number(28);
      const auto byte = [&r](size_t at) { return int(valueAt<uint8_t>(r.bytes, at)); };
      made.italic = byte(32);
      made.underline = byte(33);
      made.charset = byte(35);
      made.pitchAndFamily = byte(39);
      made.face.clear();
      // The name ends at the first zero or after 32 letters, since a full field has no terminator.
      for (size_t i = 0; i < 32 && r.shortNumber(40 + 2 * i); ++i)
        made.face += wchar_t(uint16_t(r.shortNumber(40 + 2 * i)));
      objects_[object] = made;
      break;
    }
    case EMR_SELECTOBJECT:
      // Stock objects are marked by the highest bit, which makes the signed index negative. An
      // unknown index leaves the selection as it is.
      if (object < 0)
        selectStock(object & 0x7FFFFFFF);
      else if (auto at = objects_.find(object); at != objects_.end())
        select(at->second);
      break;
    case EMR_DELETEOBJECT:
      // The selected pen, brush and font are copies, so deleting an object that is still in use
      // doesn't change the drawing.
      objects_.erase(object);
      break;
    case EMR_SAVEDC:
      saved_.push_back({pen, brush, font, textColor, mapping});
      break;
    case EMR_RESTOREDC: {  // -1 is the most recently saved state
      // Negative numbers count from the end, positive ones from 1. With three saved states, -1
      // gives place 2 and 1 gives place 0. Anything outside the list is ignored.
      const int place = object < 0 ? int(saved_.size()) + object : object - 1;
      if (place < 0 || place >= int(saved_.size())) break;
      const Selected old = saved_[size_t(place)];
      pen = old.pen;
      brush = old.brush;
      font = old.font;
      textColor = old.textColor;
      mapping = old.mapping;
      // Drops the restored state and those saved after it, so each can be restored once. The
      // objects in objects_ aren't part of a saved state.
      saved_.resize(size_t(place));
      break;
    }
  }
}
