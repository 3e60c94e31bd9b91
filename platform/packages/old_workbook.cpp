/*
 * Turns a binary workbook into the XML parts of an .xlsx package, kept as strings in a map.
 * readOldWorkbook lets CompoundFile gather the main stream from its sectors; OldWorkbook::read
 * then walks the records of that stream and calls takeSheet at the offset of each worksheet.
 * Fonts, looks, number formats and the palette are collected on the way and become styles after
 * the walk, when setColor can see the whole palette. Records are views into the stream, so its
 * string must outlive them. OldWorkbook::text converts the elements and counts them towards one
 * limit for the whole workbook.
 */
#include "packages/old_workbook.h"

#include <fstream>
#include <optional>

#include "core/bytes.h"
#include "core/path.h"
#include "core/text_file.h"
#include "core/translation.h"
#include "packages/workbook.h"
#include "packages/xml.h"

namespace {

constexpr std::string_view kCompoundMark = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";
constexpr uint32_t kLastSector = 0xFFFFFFFA;  // greater values end a chain

// ---- Compound files: streams as chains of sectors; small streams are stored within a stream of their own ----

class CompoundFile {
 public:
  // The order matters: next_ must be complete before chain() can follow a stream, and the folder
  // must be there before the small streams, whose first sector stands in its first entry.
  explicit CompoundFile(std::string_view bytes) : bytes_(bytes) {
    // The sector size as a power of two: 9 means 512 bytes. The clamp keeps the shifts defined and
    // leaves at least 32 numbers per sector, whatever the header says.
    shift_ = std::clamp<int>(number<uint16_t>(30), 7, 16);
    std::vector<uint32_t> tables;
    // The header lists the first 109 sectors of the table. Larger files continue this list in a
    // chain of sectors that starts at offset 68.
    for (size_t i = 0; i < 109; ++i) tables.push_back(number<uint32_t>(76 + 4 * i));
    const size_t perSector = (size_t(1) << shift_) / 4;
    uint32_t more = number<uint32_t>(68);
    // `left` allows no more steps than the file has sectors, so a list that leads back to itself
    // ends.
    for (size_t left = sectorCount(); left && more < kLastSector; --left) {
      // The last number of a list sector is the link to the next one: 512 bytes hold 127 entries
      // and a link.
      for (size_t i = 0; i + 1 < perSector; ++i) tables.push_back(valueAt<uint32_t>(sector(more), 4 * i));
      more = valueAt<uint32_t>(sector(more), 4 * (perSector - 1));
    }
    for (uint32_t table : tables) {
      // Unused places in the list hold values from kLastSector on. Once next_ covers the whole
      // file, further tables are ignored, so a list that repeats one table can't fill the memory.
      if (table >= kLastSector || next_.size() > sectorCount()) continue;
      for (size_t i = 0; i < perSector; ++i) next_.push_back(valueAt<uint32_t>(sector(table), 4 * i));
    }
    // Small streams have a table of their own, which counts in pieces of 64 bytes. It is itself
    // stored as an ordinary chain of sectors.
    const std::string small = chain(number<uint32_t>(60));
    for (size_t i = 0; i + 4 <= small.size(); i += 4) nextSmall_.push_back(valueAt<uint32_t>(small, i));
    folder_ = chain(number<uint32_t>(48));
    if (folder_.size() >= kEntry) smallOnes_ = chain(valueAt<uint32_t>(folder_, 116));
  }

  // Takes the first entry with this name, ignoring case. nullopt means that there is none; a
  // broken chain gives a shorter string instead.
  std::optional<std::string> stream(std::wstring_view name) const {
    for (size_t at = 0; at + kEntry <= folder_.size(); at += kEntry) {
      const std::string_view entry = std::string_view(folder_).substr(at, kEntry);
      // The stored length is in bytes and includes a final zero character: "Workbook" is stored
      // with 18, which leaves 16. The clamp keeps a length of 0 from wrapping around.
      const size_t length = std::clamp<size_t>(valueAt<uint16_t>(entry, 64), 2, 64) - 2;
      // Type 2 marks a stream. Folders and the root are passed over even if their name fits.
      if (entry[66] != 2 || !equalNoCase(fromUtf16(entry.substr(0, length)), name)) continue;
      const uint32_t first = valueAt<uint32_t>(entry, 116), size = valueAt<uint32_t>(entry, 120);
      // The header field at 56 is the size from which a stream has sectors of its own; smaller
      // ones are in pieces within smallOnes_.
      std::string found = size < number<uint32_t>(56) ? smallChain(first) : chain(first);
      // Cuts the padding of the last sector. A stored size beyond the end of the chain has no
      // effect, so it can't demand memory.
      found.resize(std::min<size_t>(found.size(), size));
      return found;
    }
    return std::nullopt;
  }

 private:
  static constexpr size_t kEntry = 128, kSmallSector = 64;

  template <class T>
  T number(size_t offset) const {
    return valueAt<T>(bytes_, offset);
  }
  size_t sectorCount() const { return bytes_.size() >> shift_; }
  std::string_view sector(uint32_t i) const {
    // The header takes the place of one sector, so with 512 bytes sector 2 begins at 1536. The
    // last sector may be short, and one beyond the end is empty.
    const size_t begin = (size_t(i) + 1) << shift_;
    return begin < bytes_.size() ? bytes_.substr(begin, size_t(1) << shift_) : std::string_view();
  }
  // Joins the sectors from `first` on. The marks that end a chain are greater than the size of
  // next_, so they stop the loop like any invalid number. The step limit keeps a circular chain
  // from yielding more than the size of the file.
  std::string chain(uint32_t first) const {
    std::string out;
    for (size_t left = sectorCount(); left && first < next_.size(); --left, first = next_[first]) out += sector(first);
    return out;
  }
  std::string smallChain(uint32_t first) const {
    std::string out;
    for (size_t left = nextSmall_.size(); left && first < nextSmall_.size(); --left, first = nextSmall_[first]) {
      // append would throw for a start beyond the end, so pieces outside of the small stream are
      // left out.
      if (first * kSmallSector < smallOnes_.size()) out.append(smallOnes_, first * kSmallSector, kSmallSector);
    }
    return out;
  }

  // Must outlive this object, since stream() still reads header fields from it.
  std::string_view bytes_;
  int shift_;
  // For each sector the number of the one that follows it; nextSmall_ does the same for the small
  // pieces.
  std::vector<uint32_t> next_, nextSmall_;
  std::string folder_, smallOnes_;
};

// ---- Records ----

enum RecordType : uint16_t {
  kFormula = 0x06,
  kEnd = 0x0A,
  kProtect = 0x12,
  kDateMode = 0x22,
  kFilePass = 0x2F,
  kFont = 0x31,
  // Carries on the data of a record that is too long for one.
  kContinue = 0x3C,
  kUsualWidth = 0x55,
  kColumns = 0x7D,
  kSheet = 0x85,
  kPalette = 0x92,
  kStandardWidth = 0x99,
  kNumbers = 0xBD,
  kBlanks = 0xBE,
  kRichText = 0xD6,
  kLook = 0xE0,
  kMerged = 0xE5,
  kSharedTexts = 0xFC,
  kSharedText = 0xFD,
  kBlank = 0x201,
  kNumber = 0x203,
  kPlainText = 0x204,
  kTruth = 0x205,
  kFormulaText = 0x207,
  kRow = 0x208,
  kUsualHeight = 0x225,
  kShortNumber = 0x27E,
  kNumberFormat = 0x41E,
  // Opens the shared part, each sheet and each embedded chart; a kEnd record closes it.
  kBegin = 0x809
};

// A view into the stream, not a copy. `at` reads a field at a byte offset, two bytes wide unless
// another type is given.
struct Record {
  uint16_t type = 0;
  std::string_view data;

  template <class T = uint16_t>
  T at(size_t offset) const {
    return valueAt<T>(data, offset);
  }
};

// A record is a type and a length of two bytes each, then the data. Data cut off by the end of the
// stream are shortened, so `at` can't pass the end. On false, both `at` and `record` are
// unchanged.
bool takeRecord(std::string_view stream, size_t& at, Record& record) {
  if (at + 4 > stream.size()) return false;
  record.type = valueAt<uint16_t>(stream, at);
  record.data = stream.substr(at + 4, valueAt<uint16_t>(stream, at + 2));
  at += 4 + record.data.size();
  return true;
}

// Strings may continue in the next record, with another character width.
class TextReader {
 public:
  explicit TextReader(std::vector<std::string_view> pieces) : pieces_(std::move(pieces)) {}
  // Also moves on from used-up and empty pieces, so it has to be called before each access to the
  // current piece.
  bool atEnd() {
    while (piece_ < pieces_.size() && at_ >= pieces_[piece_].size()) {
      ++piece_;
      at_ = 0;
    }
    return piece_ >= pieces_.size();
  }
  // The lowest byte comes first. Since atEnd() is asked for each byte, a number may lie across two
  // pieces; bytes missing at the end count as zero.
  uint32_t number(int size) {
    uint32_t value = 0;
    for (int i = 0; i < size && !atEnd(); ++i) value |= uint32_t(uint8_t(pieces_[piece_][at_++])) << 8 * i;
    return value;
  }
  // Reads one string and leaves the reader at the start of the next: length in characters, marks,
  // optional sizes of the formatting and further data, the characters, then those data, which are
  // skipped.
  OdString text(int sizeOfLength = 2) {
    enum { kWide = 1, kHasMore = 4, kHasRuns = 8 };
    const uint32_t length = number(sizeOfLength);
    uint32_t marks = number(1);
    const uint32_t runs = marks & kHasRuns ? number(2) : 0, more = marks & kHasMore ? number(4) : 0;
    std::string units;
    for (uint32_t i = 0; i < length; ++i) {
      // Must be noted before atEnd(), which is what moves to the next piece. A piece that begins
      // between two characters starts with new marks, as the width may change there.
      const size_t before = piece_;
      if (atEnd()) break;
      if (i && piece_ != before) marks = number(1);
      // Narrow characters are UTF-16 units whose upper byte is zero and left out.
      const uint32_t unit = number(marks & kWide ? 2 : 1);
      units += char(unit);
      units += char(unit >> 8);
    }
    // Each run takes four bytes. The sum may exceed 32 bits, and skipping piece by piece keeps a
    // false size from costing time.
    for (uint64_t rest = 4 * uint64_t(runs) + more; rest && !atEnd();) {
      const uint64_t step = std::min<uint64_t>(rest, pieces_[piece_].size() - at_);
      at_ += size_t(step);
      rest -= step;
    }
    return fromUtf16(units);
  }

 private:
  std::vector<std::string_view> pieces_;
  size_t piece_ = 0, at_ = 0;
};

// For strings that lie within one record. A record that ends before `offset` gives an empty text,
// where substr would throw.
OdString textIn(const Record& record, size_t offset, int sizeOfLength = 2) {
  if (record.data.size() < offset) return {};
  return TextReader({record.data.substr(offset)}).text(sizeOfLength);
}

// A number in 32 bits: the lowest bit means hundredths, the next a whole number in the other 30
// bits; otherwise these are the top of a double. 4943 is 1235 * 4 + 3, so it gives 1235 / 100 =
// 12.35.
double shortNumber(uint32_t bits) {
  enum { kHundredths = 1, kWhole = 2 };
  double value;
  if (bits & kWhole) {
    // The cast comes before the shift so that negative numbers keep their sign.
    value = int32_t(bits) >> 2;
  } else {
    const uint64_t wide = uint64_t(bits & ~3u) << 32;
    std::memcpy(&value, &wide, sizeof value);
  }
  return bits & kHundredths ? value / 100 : value;
}

OdString errorText(int code) {
  static constexpr std::pair<int, const wchar_t*> texts[] = {{0x00, L"#NULL!"}, {0x07, L"#DIV/0!"}, {0x0F, L"#VALUE!"},
                                                             {0x17, L"#REF!"},  {0x1D, L"#NAME?"},  {0x24, L"#NUM!"},
                                                             {0x2A, L"#N/A"}};
  for (const auto& [one, text] : texts) {
    if (one == code) return text;
  }
  return L"#N/A";
}

// With 17 digits, reading the text again gives the same double.
OdString decimal(double value) { return formatText(L"%.17g", value); }

// Control characters become numeric references as well, since XML would turn a line break within
// an attribute into a space. The bytes of longer UTF-8 characters pass unchanged.
std::string escaped(const OdString& text) {
  std::string out;
  for (const char c : utf8(text))
    if (uint8_t(c) < ' ' || c == '<' || c == '&' || c == '"')
      out += "&#" + std::to_string(c) + ';';
    else
      out += c;
  return out;
}

// ---- Sheets and shared data ----

class OldWorkbook {
 public:
  explicit OldWorkbook(std::string_view stream) : stream_(stream) {}
  // Meant for one call per object, as the collected data aren't reset. On false, `parts` may
  // already hold some sheets.
  bool read(std::map<std::string, std::string>& parts, OdString& error);

 private:
  void readLooks(const Record& record);
  void setColor(XmlElement& element, int index) const;
  std::string takeSheet(size_t& at);
  std::string text(const XmlElement& element, const std::string& inside = {});

  std::string_view stream_;
  std::vector<uint32_t> palette_;
  // In the order of the stream. Cells name a look by its position, so the looks must be written in
  // the same order.
  std::vector<Record> fonts_, looks_;
  std::string formats_;
  size_t marks_ = 0;
};

// Converts each element to text at once: as a tree, a few bytes of input would take hundreds in memory.
std::string OldWorkbook::text(const XmlElement& element, const std::string& inside) {
  // Counts the element and its attributes; children count in their own calls. `inside` was counted
  // when it was converted and, being XML already, isn't escaped again.
  if ((marks_ += 1 + element.attributes.size()) > mostMarks) throw std::bad_alloc();
  const std::string name = utf8(element.name);
  std::string out = '<' + name;
  for (const auto& [attribute, value] : element.attributes) out += ' ' + utf8(attribute) + "=\"" + escaped(value) + '"';
  out += '>' + escaped(element.text);
  for (const XmlElement& child : element.children) out += text(child);
  return out + inside + "</" + name + '>';
}

// Gets each record of the shared part and ignores other types. Number formats depend on nothing
// else, so they are converted at once.
void OldWorkbook::readLooks(const Record& record) {
  if (record.type == kFont) fonts_.push_back(record);
  if (record.type == kLook) looks_.push_back(record);
  if (record.type == kNumberFormat) {
    XmlElement format{L"numFmt"};
    formats_ += text(format.set(L"numFmtId", formatText(L"%d", record.at(0))).set(L"formatCode", textIn(record, 2)));
  }
  if (record.type == kPalette) {
    // Colour i ends at byte 6 + 4 * i, so a count that is too large for the record is cut off.
    for (size_t i = 0; i < record.at(0) && record.data.size() >= 6 + 4 * i; ++i)
      palette_.push_back(record.at<uint32_t>(2 + 4 * i));
  }
}

// Index 10 means the third colour of the workbook's own palette. Without one, the index is passed
// on as a standard colour; from 64 on nothing is set and the reader of the styles uses its usual
// colour.
void OldWorkbook::setColor(XmlElement& element, int index) const {
  constexpr int firstOwn = 8, count = 64;
  const size_t own = size_t(index - firstOwn);
  if (index >= firstOwn && own < palette_.size()) {
    const uint32_t color = palette_[own];
    // Red is in the lowest byte: 0x0000FF becomes "FFFF0000", with the opacity in front.
    element.set(L"rgb", formatText(L"FF%02X%02X%02X", color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF));
  } else if (index < count) {
    element.set(L"indexed", formatText(L"%d", index));
  }
}

// The shared part ends at its kEnd record. The sheets lie elsewhere in the stream and are reached
// through the offsets in the kSheet records.
bool OldWorkbook::read(std::map<std::string, std::string>& parts, OdString& error) {
  constexpr uint16_t version = 0x600;
  size_t at = 0;
  Record record;
  if (!takeRecord(stream_, at, record) || record.type != kBegin || record.at(0) != version) {
    error = Text{0, L"Workbooks in formats older than 1997 are not supported."};
    return false;
  }
  XmlElement properties{L"workbookPr"};
  std::string sheets, relations, texts;
  // Workbook::load compares just the ends of relationship types, so a slash and the last word are
  // enough.
  const auto relate = [&](const OdString& id, const OdString& type, const OdString& target) {
    XmlElement relation{L"Relationship"};
    relations += text(relation.set(L"Id", id).set(L"Type", L"/" + type).set(L"Target", target));
  };
  relate(L"styles", L"styles", L"styles.xml");
  relate(L"texts", L"sharedStrings", L"sharedStrings.xml");
  int count = 0;
  size_t left = stream_.size();  // limit for all sheets together, as no record belongs to two sheets
  while (takeRecord(stream_, at, record) && record.type != kEnd) {
    readLooks(record);
    if (record.type == kFilePass) {
      error = Text{0, L"The workbook is password-protected."};
      return false;
    }
    if (record.type == kDateMode && record.at(0)) properties.set(L"date1904", L"1");
    // Type 0 is a worksheet; charts and macro sheets are left out.
    if (record.type == kSheet && record.at<uint8_t>(5) == 0) {
      const size_t begin = record.at<uint32_t>(0);
      size_t end = begin;
      const std::string contents = takeSheet(end);
      // takeSheet has moved `end`, so the difference is what the sheet used. In a stream of 100
      // bytes, two entries for the same 60 bytes fail at the second, as 40 are left.
      if (end - begin > left) {
        error = Text{0, L"The workbook is damaged."};
        return false;
      }
      left -= end - begin;
      const OdString id = formatText(L"sheet%d", ++count);
      XmlElement sheet{L"sheet"};
      if (record.at<uint8_t>(4) & 3) sheet.set(L"state", L"hidden");
      sheets += text(sheet.set(L"name", textIn(record, 6, 1)).set(L"r:id", id));
      relate(id, L"worksheet", L"worksheets/" + id + L".xml");
      parts["xl/worksheets/" + utf8(id) + ".xml"] = contents;
    }
    if (record.type == kSharedTexts) {
      // Skips two counts, which aren't needed because strings are read until the data end.
      std::vector<std::string_view> pieces{record.data.substr(std::min<size_t>(8, record.data.size()))};
      // `at` follows `next` only after a continuation, so the main loop reads the first other
      // record again. This overwrites `record`, so no later step of the loop may use it.
      for (size_t next = at; takeRecord(stream_, next, record) && record.type == kContinue; at = next) {
        pieces.push_back(record.data);
      }
      TextReader reader(std::move(pieces));
      while (!reader.atEnd()) texts += text({L"si"}, text({L"t", reader.text()}));
    }
  }
  std::string fonts, fills, looks;
  for (const Record& one : fonts_) {
    enum { kItalic = 2, kStruckOut = 8, kBoldWeight = 600 };
    XmlElement font{L"font"};
    font.add(L"name").set(L"val", textIn(one, 14, 1));
    // Heights are in twentieths of a point: 220 gives 11.
    font.add(L"sz").set(L"val", decimal(one.at(0) / 20.0));
    if (one.at(6) >= kBoldWeight) font.add(L"b");
    if (one.at(2) & kItalic) font.add(L"i");
    if (one.at(2) & kStruckOut) font.add(L"strike");
    if (one.at<uint8_t>(10)) font.add(L"u");
    setColor(font.add(L"color"), one.at(4));
    fonts += text(font);
  }
  // Each look gets a fill of its own, so its index serves as the fill's index too.
  for (size_t i = 0; i < looks_.size(); ++i) {
    static constexpr const wchar_t *across[] = {L"general", L"left",    L"center",           L"right",
                                                L"fill",    L"justify", L"centerContinuous", L"distributed"},
                                   *down[] = {L"top", L"center", L"bottom", L"justify", L"distributed"};
    constexpr int missingFont = 4;  // font indices skip 4
    const Record& one = looks_[i];
    // The lowest three bits are the horizontal place, bits 4 to 6 the vertical one: 0x12 is
    // centred both ways. The latter may exceed the five names, hence the limit below.
    const int font = one.at(0), place = one.at<uint8_t>(6), vertical = place >> 4 & 7;
    XmlElement look{L"xf"}, fill{L"fill"};
    look.set(L"fontId", formatText(L"%d", font > missingFont ? font - 1 : font));
    look.set(L"numFmtId", formatText(L"%d", one.at(2))).set(L"fillId", formatText(L"%d", i));
    look.add(L"alignment").set(L"horizontal", across[place & 7]).set(L"vertical", down[std::min(vertical, 4)]);
    XmlElement& pattern = fill.add(L"patternFill");
    // The top six bits are the pattern, 0 for none. Every other pattern becomes a solid fill in
    // its foreground colour.
    if (one.at<uint32_t>(14) >> 26) {
      pattern.set(L"patternType", L"solid");
      setColor(pattern.add(L"fgColor"), one.at(18) & 0x7F);
    }
    looks += text(look);
    fills += text(fill);
  }
  parts["xl/workbook.xml"] = text({L"workbook"}, text(properties) + text({L"sheets"}, sheets));
  parts["xl/_rels/workbook.xml.rels"] = text({L"Relationships"}, relations);
  parts["xl/sharedStrings.xml"] = text({L"sst"}, texts);
  parts["xl/styles.xml"] = text({L"styleSheet"}, text({L"numFmts"}, formats_) + text({L"fonts"}, fonts) +
                                                     text({L"fills"}, fills) + text({L"cellXfs"}, looks));
  return true;
}

// Converts the sheet that begins at `at` and leaves `at` behind the last record read. The maps
// sort rows and cells, as the XML needs them in order; a later record for the same cell replaces
// the earlier one.
std::string OldWorkbook::takeSheet(size_t& at) {
  XmlElement format{L"sheetFormatPr"}, protection{L"sheetProtection"}, last;
  std::string columns, merged;
  std::map<int, XmlElement> rows;
  std::map<std::pair<int, int>, std::string> cells;
  std::pair<int, int> placeOfLast;
  bool awaitsText = false;
  // The current cell stays an element until the next one begins, because the text of a formula may
  // still follow. After that just its XML is kept.
  const auto finishLast = [&] {
    if (!last.name.empty()) cells[placeOfLast] = text(last);
  };
  const auto rowAt = [&](int row) -> XmlElement& {
    XmlElement& line = rows[row];
    line.name = L"row";
    return line.set(L"r", formatText(L"%d", row + 1));
  };
  // finishLast() must run before placeOfLast changes, or the previous cell would be stored at the
  // new place. The result refers to `last`, which the next call overwrites.
  const auto cellAt = [&](int row, int column, int look) -> XmlElement& {
    rowAt(row);
    finishLast();
    placeOfLast = {row, column};
    awaitsText = false;
    last = XmlElement{L"c"};
    last.set(L"r", formatText(L"%s%d", columnName(column + 1), row + 1));
    return last.set(L"s", formatText(L"%d", look));
  };
  const auto give = [](XmlElement& cell, const wchar_t* type, const OdString& value) {
    if (*type) cell.set(L"t", type);
    cell.add(L"v").text = value;
  };
  const auto giveTruth = [&](XmlElement& cell, int value, bool isError) {
    give(cell, isError ? L"e" : L"b", isError ? errorText(value) : OdString(value ? L"1" : L"0"));
  };
  Record record;
  for (int depth = 0; takeRecord(stream_, at, record);) {
    // The first record must be a kBegin, otherwise the sheet is empty. With a chart inside, the
    // depth goes 1, 2, 1, 0.
    depth += record.type == kBegin ? 1 : record.type == kEnd ? -1 : 0;
    if (depth < 1) break;
    if (depth > 1) continue;  // part of an embedded chart
    // Records of single cells start with row, column and look, so their values begin at byte 6.
    const auto cell = [&]() -> XmlElement& { return cellAt(record.at(0), record.at(2), record.at(4)); };
    switch (record.type) {
      case kUsualWidth:
        format.set(L"baseColWidth", formatText(L"%d", record.at(0)));
        break;
      case kStandardWidth:
        format.set(L"defaultColWidth", decimal(record.at(0) / 256.0));
        break;
      case kUsualHeight:
        format.set(L"defaultRowHeight", decimal(record.at(2) / 20.0));
        break;
      case kProtect:
        if (record.at(0)) protection.set(L"sheet", L"1");
        break;
      case kColumns: {
        XmlElement column{L"col"};
        column.set(L"min", formatText(L"%d", record.at(0) + 1)).set(L"max", formatText(L"%d", record.at(2) + 1));
        column.set(L"width", decimal(record.at(4) / 256.0)).set(L"style", formatText(L"%d", record.at(6)));
        if (record.at(8) & 1) column.set(L"hidden", L"1");
        columns += text(column);
        break;
      }
      case kRow: {
        enum { kHidden = 0x20, kOwnHeight = 0x40, kOwnLook = 0x80 };
        XmlElement& row = rowAt(record.at(0));
        const int marks = record.at(12);
        // The top bit means the usual height; the attribute is then left out.
        if (!(record.at(6) & 0x8000)) row.set(L"ht", decimal((record.at(6) & 0x7FFF) / 20.0));
        if (marks & kHidden) row.set(L"hidden", L"1");
        if (marks & kOwnLook) row.set(L"s", formatText(L"%d", record.at(14) & 0xFFF)).set(L"customFormat", L"1");
        break;
      }
      case kMerged:
        // Area i ends at byte 10 + 8 * i. Records hold both rows before both columns, while
        // CellArea wants top, left, bottom, right: hence the order 2, 6, 4, 8.
        for (size_t i = 0; i < record.at(0) && record.data.size() >= 10 + 8 * i; ++i) {
          const CellArea area{record.at(2 + 8 * i) + 1, record.at(6 + 8 * i) + 1, record.at(4 + 8 * i) + 1,
                              record.at(8 + 8 * i) + 1};
          XmlElement cell{L"mergeCell"};
          merged += text(cell.set(L"ref", areaToText(area)));
        }
        break;
      case kBlank:
        cell();
        break;
      case kBlanks:
        // One look of two bytes per cell, then the last column, which the condition leaves out: 12
        // bytes hold looks at 4, 6 and 8.
        for (size_t i = 4; i + 4 <= record.data.size(); i += 2) {
          cellAt(record.at(0), record.at(2) + int(i - 4) / 2, record.at(i));
        }
        break;
      case kNumber:
        give(cell(), L"", decimal(record.at<double>(6)));
        break;
      case kShortNumber:
        give(cell(), L"", decimal(shortNumber(record.at<uint32_t>(6))));
        break;
      case kNumbers:
        // Six bytes per cell, a look and a short number, then the last column: 18 bytes hold two
        // cells.
        for (size_t i = 4; i + 8 <= record.data.size(); i += 6) {
          give(cellAt(record.at(0), record.at(2) + int(i - 4) / 6, record.at(i)), L"",
               decimal(shortNumber(record.at<uint32_t>(i + 2))));
        }
        break;
      case kSharedText:
        give(cell(), L"s", formatText(L"%d", record.at<uint32_t>(6)));
        break;
      case kPlainText:
      case kRichText:
        give(cell(), L"str", textIn(record, 6));
        break;
      case kTruth:
        giveTruth(cell(), record.at<uint8_t>(6), record.at<uint8_t>(7));
        break;
      case kFormula: {
        enum { kText, kTruthValue, kError };
        XmlElement& result = cell();
        const int kind = record.at<uint8_t>(6);
        // Just the result of a formula is taken over. Its eight bytes are a double unless the last
        // two are 0xFFFF; then the first one tells the kind.
        if (record.at(12) != 0xFFFF) {
          give(result, L"", decimal(record.at<double>(6)));
        } else if (kind == kText) {
          awaitsText = true;
        } else if (kind == kTruthValue || kind == kError) {
          giveTruth(result, record.at<uint8_t>(8), kind == kError);
        }
        break;
      }
      case kFormulaText:
        // Takes a text only right after a formula that waits for it; `last` is still that cell, as
        // cellAt() would have reset the mark.
        if (std::exchange(awaitsText, false)) give(last, L"str", textIn(record, 0));
        break;
      default:
        break;
    }
  }
  finishLast();
  std::string data;
  auto cell = cells.begin();
  // Both maps are sorted by row, so one pass joins them. No cell is left over, since cellAt()
  // creates the row of each cell.
  for (const auto& [number, row] : rows) {
    std::string inside;
    for (; cell != cells.end() && cell->first.first == number; ++cell) inside += cell->second;
    data += text(row, inside);
  }
  return text({L"worksheet"}, text(format) + text({L"cols"}, columns) + text({L"sheetData"}, data) + text(protection) +
                                  text({L"mergeCells"}, merged));
}

}  // namespace

bool isCompoundFile(std::wstring_view path) {
  char begin[kCompoundMark.size()] = {};
  FileStatus status;  // pipes have size 0; reading them could block
  if (!fileStatus(path, status) || status.size < sizeof begin) return false;
  // If opening or reading fails, the missing bytes stay zero and the comparison fails.
  std::ifstream(nativePath(path), std::ios::binary).read(begin, sizeof begin);
  return std::string_view(begin, sizeof begin) == kCompoundMark;
}

bool readOldWorkbook(std::wstring_view path, std::map<std::string, std::string>& parts, OdString& error) {
  std::string bytes;
  if (!readFile(path, bytes)) {
    error = Text{0, L"The file cannot be read."};
    return false;
  }
  // `file` refers to `bytes`, and the reader below to `*stream`; both live until the reading is
  // done.
  const CompoundFile file(bytes);
  if (const auto stream = file.stream(L"Workbook")) return OldWorkbook(*stream).read(parts, error);
  // The names of other streams tell the reason: encrypted .xlsx files are wrapped in such a
  // container, and older versions named their stream "Book".
  error = file.stream(L"EncryptedPackage") ? Text{0, L"The workbook is password-protected."}
          : file.stream(L"Book")           ? Text{0, L"Workbooks in formats older than 1997 are not supported."}
                                           : Text{0, L"The file is not a supported workbook."};
  return false;
}
