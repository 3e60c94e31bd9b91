/*
 * Turns DXF files, in their text and binary forms, into groups of a number and a typed value, and
 * writes such groups back. On reading, next() gathers the groups of one object: readPlainGroups()
 * takes the usual formatting at speed and leaves the rest to readGroup(), which also finds its way
 * past damage. Both share the position at_ and leave the group 0 that starts the following object
 * in group_, marked by hasGroup_. addItem() joins separate coordinates into points on the way. One
 * table of value types by group number steers both reading and writing, and DxfText converts
 * strings between the encoding of the file and wide characters.
 */
#include "database/files/dxf_format.h"

#include <charconv>

#include "core/translation.h"

namespace {

// Binary files start with a seven-letter name, followed by this text.
constexpr std::string_view binaryMark(" Binary DXF\r\n\x1A\0", 15);
constexpr std::string_view binaryName = "AutoCAD";  // required by other programs
constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
constexpr int largestGroup = 9999, remark = 999;

// Returns false unless the text consists of exactly one number.
template <class T, class... Options>
bool takeNumber(std::string_view text, T& value, Options... options) {
  // std::from_chars() accepts neither leading blanks nor a plus sign, so both are removed first.
  text = withoutBlanks(text);
  if (!text.empty() && text.front() == '+') text.remove_prefix(1);
  const char* const end = text.data() + text.size();
  const auto parsed = std::from_chars(text.data(), end, value, options...);
  // Trailing characters make the result false, but value has been changed by then: "12x" leaves 12
  // in it. If no number is found or it is out of range, value keeps its former content.
  return parsed.ec == std::errc() && parsed.ptr == end;
}

double finiteOrZero(double value) { return std::isfinite(value) ? value : 0; }

// Fast path for decimal numbers whose value is exact after a single division. Leaves all others to realIn().
inline bool takeReal(const char*& at, double& value) {
  // Each of these powers is exact as a double, so the division below rounds just once. For 12.50,
  // digits is 1250 and decimals is 2, which gives 1250 / 100 = 12.5.
  static constexpr double powers[] = {1,    1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8, 1e9,
                                      1e10, 1e11, 1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18};
  constexpr ptrdiff_t mostDigits = 18;
  constexpr uint64_t greatestExact = uint64_t(1) << 53;
  // On failure, at has already moved, so the caller must start again from the beginning of the
  // value.
  const bool isNegative = *at == '-';
  const char* const begin = at += isNegative;
  uint64_t digits = 0;
  unsigned digit;
  for (; (digit = static_cast<unsigned char>(*at) - unsigned('0')) <= 9; ++at) digits = digits * 10 + digit;
  ptrdiff_t count = at - begin, decimals = 0;
  if (*at == '.') {
    const char* const point = ++at;
    for (; (digit = static_cast<unsigned char>(*at) - unsigned('0')) <= 9; ++at) digits = digits * 10 + digit;
    count += decimals = at - point;
  }
  // Digits are accumulated without an overflow check. Eighteen of them fit in 64 bits, and longer
  // numbers, whose sum may have wrapped, are refused here. Above 2^53 the conversion to double
  // might round as well.
  if (!count || count > mostDigits || digits > greatestExact) return false;
  value = double(digits) / powers[decimals];
  if (isNegative) value = -value;
  return true;
}

// Some programs write a decimal comma, or a Fortran exponent like 1D5.
bool realIn(std::string_view text, double& value) {
  constexpr size_t longest = 64;
  text = withoutBlanks(text);
  if (takeNumber(text, value)) return std::isfinite(value);
  // Bounds the copy and the further attempts for lines that are no numbers at all.
  if (text.size() > longest) return false;
  std::string usual(text);
  // With a point or a second comma, the comma can't be the decimal sign, so 1,5 becomes 1.5 but
  // 1,000.5 stays as it is and is refused.
  if (std::ranges::count(text, ',') == 1 && text.find('.') == text.npos) std::ranges::replace(usual, ',', '.');
  // E is lowered too, so that the search for "e-" below finds each spelling of the exponent.
  std::ranges::replace_if(
      usual, [](char c) { return c == 'd' || c == 'D' || c == 'E'; }, 'e');
  if (takeNumber(usual, value)) return std::isfinite(value);
  // Numbers that underflow count as 0.
  const size_t exponent = usual.find("e-");
  double digits;
  int size;
  // takeNumber() fails for 1e-400 as out of range. Its parts 1 and 400 are valid numbers by
  // themselves, so the result is 0 and true. 1e400 has no "e-" and is refused.
  value = 0;
  return exponent != usual.npos && takeNumber(std::string_view(usual).substr(0, exponent), digits) &&
         takeNumber(std::string_view(usual).substr(exponent + 2), size);
}

// nan or 1.#INF. In headers these mean that a value was never calculated, like the extents of an empty drawing.
bool isUnknown(std::string_view text) {
  double value;
  // std::from_chars() also reads nan and inf as numbers, hence the test of the value after a
  // successful parse.
  return text.find('#') != text.npos || (takeNumber(text, value) && !std::isfinite(value));
}

// Accepts integers written as real numbers, as some programs do.
bool integerIn(std::string_view text, int64_t& value) {
  // Tried first because a detour through double would lose digits beyond 2^53.
  if (takeNumber(text, value)) return true;
  constexpr double greatest = 1e18;
  double real;
  if (!realIn(text, real)) return false;
  // Converting a double outside the range of int64_t is undefined, so values from 1e18 on become
  // 0. Smaller ones lose their fraction: 2.9 becomes 2.
  value = std::abs(real) < greatest ? int64_t(real) : 0;
  return true;
}

// Finds the end of the line, 8 bytes at a time. Requires that there is one, with at least seven
// more characters after it.
inline const char* endOfLine(const char* at) {
  // The XOR turns a line feed into a zero byte. Subtracting one from each byte then sets the top
  // bit of a zero byte, while ~eight excludes bytes that had it before.
  constexpr uint64_t ones = 0x0101010101010101, tops = ones << 7;
  while (true) {
    uint64_t eight;
    std::memcpy(&eight, at, sizeof eight);
    eight ^= ones * '\n';
    // A borrow can mark bytes after the first match but not before it, so the lowest mark counts.
    // With the line feed at offset 3, bit 31 is the lowest, and 31 / 8 = 3. This needs the low
    // byte first in memory.
    if (const uint64_t found = (eight - ones) & ~eight & tops) return at + std::countr_zero(found) / 8;
    at += sizeof eight;
  }
}

// \M+1816A: a character of a double-byte code page.
OdString multibyteCharacter(int page, int code) {
  constexpr const wchar_t* pages[] = {L"ANSI_932", L"ANSI_950", L"ANSI_949", L"ANSI_1361", L"ANSI_936"};
  if (page < 1 || page > 5) return {};
  // The code holds the lead byte above the trail byte: 816A becomes 81 6A.
  const char bytes[] = {char(code >> 8), char(code)};
  return CodePage(pages[page - 1]).decode({bytes, sizeof bytes});
}

// Decodes the escape sequence at `at` and advances past it. Returns false if it is ordinary text.
bool takeEscape(std::wstring_view text, size_t& at, OdString& out) {
  std::wstring_view rest = text.substr(at);
  // The caret form covers the control characters: ^J is 'J' - '@' = 10, a line feed. A caret
  // followed by a space stands for the caret itself, which encode() writes that way.
  if (rest[0] == L'^' && rest.size() > 1 && (rest[1] == L' ' || (rest[1] >= L'@' && rest[1] <= L'_'))) {
    out += rest[1] == L' ' ? L'^' : wchar_t(rest[1] - L'@');
    at += 2;
    return true;
  }
  if (takeUnicodeEscape(text, at, out)) return true;
  if (rest.starts_with(L"\\M+")) {
    // The limit of 4 keeps substr() from throwing when the text ends right after the plus sign.
    const int page = hexNumber(rest.substr(3), 1), code = hexNumber(rest.substr(std::min<size_t>(4, rest.size())), 4);
    OdString character = code > 0 ? multibyteCharacter(page, code) : OdString();
    // An invalid code stays in the text as written, since decode() then copies the backslash like
    // an ordinary character.
    if (character.empty()) return false;
    out += character;
    // Three characters of prefix, one for the page and four for the code.
    at += 8;
    return true;
  }
  return false;
}

}  // namespace

// Numbers outside the listed ranges are text. This includes 5 and 105, so handleSeed() and
// DxfOutput::handle() must treat these handles as text groups.
static constexpr DxfValue valueOfGroup(int group) {
  group = numberInFile(group);
  const auto within = [group](int low, int high) { return group >= low && group <= high; };
  if (within(10, 59) || within(110, 149) || within(210, 239) || within(460, 469) || within(1010, 1059)) {
    return DxfValue::kReal;
  }
  if (within(320, 369) || within(390, 399) || within(480, 481)) return DxfValue::kHandle;
  if (within(60, 79) || within(170, 179) || within(270, 289) || within(370, 389) || within(400, 409)) {
    return DxfValue::kInt16;
  }
  if (within(90, 99) || within(420, 429) || within(440, 459) || group == 1071) return DxfValue::kInt32;
  if (within(1060, 1070)) return DxfValue::kInt16;
  if (within(160, 169)) return DxfValue::kInt64;
  if (within(290, 299)) return DxfValue::kBool;
  if (within(310, 319) || group == 1004) return DxfValue::kBytes;
  return DxfValue::kText;
}

// Built at compile time, so that the fast path needs a single lookup per group. It ends at 1071,
// the last number whose type differs from text.
static constexpr auto valuesOfGroups = [] {
  std::array<DxfValue, 1072> all{};
  for (int i = 0; i < int(all.size()); ++i) all[i] = valueOfGroup(i);
  return all;
}();

DxfValue dxfValueOf(int group) {
  // The cast makes a negative number huge, so it fails the comparison and counts as text.
  return size_t(group) < valuesOfGroups.size() ? valuesOfGroups[group] : DxfValue::kText;
}

// Values out of range for their group were invalid in the first place, so they become 0.
static inline int64_t inRangeOf(DxfValue kind, int64_t value) {
  // Passes for all kinds, which settles nearly all values at once. It reaches up to 65535 because
  // 16-bit values may be written unsigned: 40000 is kept in a 16-bit group, but 70000 becomes 0.
  if (value >= INT16_MIN && value <= UINT16_MAX) return value;
  const bool isHeld =
      kind == DxfValue::kInt64 || (kind == DxfValue::kInt32 && value >= INT32_MIN && value <= UINT32_MAX);
  return isHeld ? value : 0;
}

// The code page is kept even for UTF-8, because decode() falls back on it when the text turns out
// not to be UTF-8.
DxfText::DxfText(OdDb::DwgVersion version, std::wstring_view codePage)
    : page_(codePage), isUtf8_(version >= OdDb::k2007 || codePage == L"UTF-8") {}

OdString DxfText::decode(std::string_view text, bool hasControls) const {
  // ASCII without a caret or backslash has neither letters to decode nor escape sequences, so its
  // bytes can be widened directly.
  const bool plain = std::none_of(text.begin(), text.end(), [](char c) { return c < 0 || c == '^' || c == '\\'; });
  if (plain) return OdString(std::wstring(text.begin(), text.end()));
  OdString wide = isUtf8_ ? fromUtf8(text) : page_.decode(text);
  // Some programs write text in a code page although the version requires UTF-8, state a wrong code page, or cut a text
  // within its last character.
  constexpr wchar_t broken = 0xFFFD;
  const auto isLetter = [](wchar_t c) { return c > 127 && c != broken; };
  // A sole broken character at the end means a cut text if other non-ASCII letters were decoded
  // properly. Without them, as in "caf\xE9", the text is taken to be in the code page.
  const bool isCut = wide.find(broken) + 1 == wide.size() && std::ranges::any_of(wide, isLetter);
  // If the bytes of U+FFFD themselves are in the text, the mark was stored on purpose or by an
  // earlier program, and is no sign of a wrong encoding.
  if (isUtf8_ && !isCut && wide.find(broken) != wide.npos && text.find("\xEF\xBF\xBD") == text.npos)
    wide = page_.decode(text);
  if (!isUtf8_ && wide.find(broken) != wide.npos) wide = CodePage(L"ANSI_1252").decode(text);
  OdString result;
  result.reserve(wide.size());
  for (size_t i = 0; i < wide.size();) {
    // hasControls concerns the caret alone; backslash sequences are decoded in either case.
    // takeEscape() has moved i past a sequence it took, hence no increment here.
    if (((wide[i] == L'^' && hasControls) || wide[i] == L'\\') && takeEscape(wide, i, result)) continue;
    result += wide[i++];
  }
  return result;
}

void DxfText::encode(std::wstring_view text, std::string& out) const {
  for (wchar_t c : text) {
    if (c >= 32 && c < 127 && c != L'^') {
      out += char(c);
    } else if (uint32_t(c) < 32) {
      // The counterpart of takeEscape(): 10 becomes ^J. A raw line feed would end the value early
      // and put the following lines out of step.
      out += '^';
      out += char(c + '@');
    } else if (c == L'^') {
      out += "^ ";
    } else if (isUtf8_) {
      out += utf8({&c, 1});
    } else if (!page_.encode(c, out)) {
      // A character that the code page lacks is written as an escape sequence, so it isn't lost.
      appendUnicodeEscape(c, out);
    }
  }
}

DxfInput::DxfInput(std::string_view data) : data_(data) {
  if (data_.starts_with(byteOrderMark)) at_ = byteOrderMark.size();
  // The mark is looked for near the start and not at a fixed position, so the name before it may
  // differ.
  if (data_.substr(0, 64).find(binaryMark) != data_.npos) {
    at_ = data_.find(binaryMark) + binaryMark.size();
    // The first group is 0 SECTION. Its number takes one or two zero bytes.
    codeBytes_ = data_.substr(at_).starts_with(std::string_view("\0S", 2)) ? 1 : 2;
  }
  constexpr size_t spare = 8;  // how far endOfLine() reads ahead
  if (!codeBytes_ && data_.size() > spare) {
    const size_t last = data_.rfind('\n', data_.size() - spare);
    // The fast path must start groups before this position. That leaves at least the line ending
    // at `last` for the value, and `last` has seven more characters after it, as endOfLine()
    // requires. In a very short file plainEnd_ isn't set here, and readGroup() does the work.
    if (last != data_.npos && last > 0) plainEnd_ = data_.rfind('\n', last - 1) + 1;
  }
  const size_t begin = at_;
  isDxf_ = readGroup() && group_.group == 0 && group_.kind == DxfItem::kText &&
           std::string_view(group_.text, group_.length) == "SECTION";
  // The first group was read just as a test, so next() must find it again.
  at_ = begin;
  forgetDamages();  // they will be found again when reading
}

OdString DxfInput::place() const {
  // Lines mean nothing in binary files, so the byte offset is given instead.
  if (codeBytes_) return formatText(Text{0, L"byte %d"}, groupStart_);
  // Counts from the start of the file each time, so this suits messages but not a call per group.
  return formatText(Text{0, L"line %d"}, 1 + std::count(data_.begin(), data_.begin() + groupStart_, '\n'));
}

// Position of the next non-ASCII byte, or the end. Most files contain none, so this checks 8 bytes at a time.
static size_t nextLetter(std::string_view text, size_t at) {
  constexpr uint64_t tops = 0x8080808080808080;
  for (uint64_t eight; at + sizeof eight <= text.size(); at += sizeof eight) {
    std::memcpy(&eight, text.data() + at, sizeof eight);
    // A top bit is set somewhere in these eight bytes; the loop below finds which one, and also
    // handles the last bytes of the text.
    if (eight & tops) break;
  }
  while (at < text.size() && uint8_t(text[at]) < 0x80) ++at;
  return at;
}

// A text may be cut within a character and continue in the next group.
bool DxfInput::isUtf8(int bytes) const {
  constexpr size_t enough = 64 << 20;  // the first look at a page of the file is slow
  const std::string_view start = data_.substr(0, enough);
  bool hasLetters = false, isCut = false;
  for (size_t i = 0, end; !codeBytes_ && (i = nextLetter(start, i)) < start.size(); i = end) {
    const auto first = uint8_t(data_[i]);
    // The length that the first byte announces. 0 means that no character can start with it: it is
    // a continuation byte, or C0 or C1, which would be an overlong form.
    const size_t size = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : first >= 0xC2 ? 2 : 0;
    for (end = i + 1; end < data_.size() && (uint8_t(data_[end]) & 0xC0) == 0x80;) ++end;
    // The rest of a cut character consists of continuation bytes at the start of a line. The group
    // number in between is ASCII, so nextLetter() has skipped it.
    const bool isRest = isCut && !size && data_[i - 1] == '\n', isWhole = end - i == size;
    // For example, E2 82 before a line end lacks its third byte. The next non-ASCII byte must then
    // start a line, or the result is false.
    isCut = end - i < size && end < data_.size() && (data_[end] == '\r' || data_[end] == '\n');
    if (!isWhole && !isCut && !isRest) return false;
    // Characters shorter than `bytes` are accepted but don't count as evidence, so the caller can
    // ask for longer ones that are less likely to arise by chance.
    hasLetters |= isWhole && int(size) >= bytes;
  }
  return hasLetters;
}

bool DxfInput::isIn(std::wstring_view codePage) const {
  const CodePage page(codePage);
  for (size_t at = 0; !codeBytes_;) {
    const size_t begin = nextLetter(data_, at);
    // Pure ASCII fits every code page, so a file without letters gives true. Binary files give
    // false without a look.
    if (begin == data_.size()) return true;
    at = std::min(data_.find_first_of("\r\n", begin), data_.size());
    // Decodes from the first letter to the end of its line, so a double-byte character stays
    // whole.
    if (page.decode({data_.data() + begin, at - begin}).find(wchar_t(0xFFFD)) != OdString::npos) return false;
  }
  return false;
}

bool DxfInput::isAscii() const { return !codeBytes_ && nextLetter(data_, 0) == data_.size(); }

uint64_t DxfInput::handleSeed() const {
  uint64_t greatest = 0;
  // Reads the whole file through a separate input, which leaves the position of this one alone.
  for (DxfInput all(data_); all.next();) {
    for (const DxfItem& item : all.items()) {
      // The handle of the object stands before its first subclass marker. A group 5 after it may
      // mean something else.
      if (item.group == 100) break;
      if ((item.group == 5 || item.group == 105) && item.kind == DxfItem::kText) {
        uint64_t handle = 0;
        takeNumber({item.text, item.length}, handle, 16);
        // An absurdly large handle, as from a damaged line, is ignored so that it doesn't use up
        // the range for new ones. Without handles the result is 1.
        if (handle <= greatestHandle) greatest = std::max(greatest, handle);
      }
    }
  }
  return greatest + 1;
}

std::unique_ptr<GroupInput> DxfInput::section(std::string_view name) const {
  const std::string_view end = codeBytes_ ? std::string_view("\0", 1) : "\n";
  // Searches backwards because sections such as the objects lie near the end, and takes the last
  // SECTION before the name.
  const size_t at = data_.rfind(std::string(end) + std::string(name)), type = data_.rfind("SECTION", at);
  // In text, the inner search finds the end of the number line and the outer one the end of the
  // line before it, so reading starts at the group number.
  if (at == data_.npos || type == data_.npos) return nullptr;
  // The group number precedes the value.
  const size_t line = codeBytes_ ? type - codeBytes_ : data_.rfind('\n', data_.rfind('\n', type) - 1) + 1;
  auto input = std::make_unique<DxfInput>(data_);
  input->at_ = line;
  return input;
}

// Merges the item into the point if it is its next coordinate.
static inline bool joinAxis(DxfItem& point, const DxfItem& item) {
  // A single real holds X, so Y comes next. A point of group 10 with two axes accepts just 30, and
  // one with three accepts nothing more.
  const int axis = point.kind == DxfItem::kPoint ? int(point.length) : 1;
  if (axis >= 3 || item.group != point.group + 10 * axis) return false;
  point.real[axis] = item.real[0];
  point.kind = DxfItem::kPoint;
  point.length = axis + 1;
  return true;
}

inline void DxfInput::addItem(const DxfItem& item) {
  if (item.kind == DxfItem::kReal && !items_.empty()) {
    // The usual order: Y directly follows X, and Z follows Y.
    if (isFirstAxis(items_.back().group) && joinAxis(items_.back(), item)) {
      const size_t place = items_.size() - 1;
      // Detects the order Z, X, Y, such as 30, 10, 20. Z could not join until Y was there.
      const bool isZBefore =
          place > 0 && items_[place - 1].kind == DxfItem::kReal && items_[place - 1].group == items_[place].group + 20;
      // If an earlier point of this group began with X, the Z in front belongs to something else
      // and stays.
      if (isZBefore && items_[place].length == 2 && items_[place].group != startsWithX_ && type_ != "XRECORD")
        takeEarlierAxes(place);
      return;
    }
    if (item.group >= 20 && item.group < 38 && joinEarlierPoint(item)) return;
    const DxfItem& last = items_.back();
    // Y or Z directly before X, such as 20 or 30 before 10, suggests that they belong to this X.
    const bool isYOrZ = last.kind == DxfItem::kReal && (last.group == item.group + 10 || last.group == item.group + 20);
    if (item.group >= 10 && item.group < 18 && item.group != startsWithX_ && type_ != "XRECORD") {
      if (isYOrZ) {
        items_.push_back(item);
        return takeEarlierAxes(items_.size() - 1);
      }
      // From now on, points of this group in the object are taken to begin with X. next() resets
      // it for each object.
      startsWithX_ = item.group;
    }
  }
  items_.push_back(item);
}

// Some programs write Y or Z before X. Merges them and moves the point to their position.
void DxfInput::takeEarlierAxes(size_t place) {
  constexpr size_t farthest = 16;
  const size_t end = items_.size();
  // Starts over after each merge, because an axis fits only once the one before it is there: with
  // 30, 20, 10 the first round takes 20 and the second 30.
  for (bool isFound = true; isFound;) {
    isFound = false;
    for (size_t i = end - std::min(end, farthest); i < items_.size() && !isFound; ++i) {
      if (i == place || items_[i].kind != DxfItem::kReal || !joinAxis(items_[place], items_[i])) continue;
      items_.erase(items_.begin() + ptrdiff_t(i));
      // Erasing an item in front of the point moves the point down by one.
      place -= i < place;
      isFound = true;
    }
  }
}

// Some programs write the X coordinates of several points before their Y coordinates.
bool DxfInput::joinEarlierPoint(const DxfItem& item) {
  constexpr size_t farthest = 16;
  if (type_ == "XRECORD") return false;  // its groups have no fixed meaning
  for (size_t i = items_.size(), end = i - std::min(i, farthest); i-- > end;) {
    DxfItem& point = items_[i];
    // A subclass marker separates the groups of different classes, which may reuse the same
    // numbers.
    if (point.group == 100) return false;
    const bool isNumber = point.kind == DxfItem::kReal || point.kind == DxfItem::kPoint;
    // The last digit tells which point is meant: with 10, 11, 20, 21, the 20 looks for 10 and
    // passes over 11.
    if (!isNumber || point.group != 10 + item.group % 10) continue;
    // The nearest point of this number decides. If it already has this axis, the item stays
    // separate instead of joining an older point.
    if (!joinAxis(point, item)) return false;
    if (point.length == 2 && i + 1 < items_.size()) takeEarlierAxes(i);
    return true;
  }
  return false;
}

// Fast path for the formatting that nearly all files use. Reads groups up to the next object; returns false at anything
// unusual, which readGroup() then handles.
bool DxfInput::readPlainGroups() {
  const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
  const char *const data = data_.data(), *const end = data + plainEnd_;
  // at_ advances just after a complete group, so on a return of false readGroup() starts at the
  // very group that was refused.
  for (const char* at = data + at_; at < end; at_ = size_t(at - data)) {
    while (*at == ' ') ++at;
    const char* const digits = at;
    int number = 0;
    // A fifth digit is left over and fails the test for the line end.
    for (; isDigit(*at) && at - digits < 4; ++at) number = number * 10 + (*at - '0');
    if (at == digits) return false;
    at += *at == '\r';
    if (*at++ != '\n') return false;

    // Remarks need the handling in readGroup(), and larger numbers lie outside the table.
    if (number == remark || number >= int(valuesOfGroups.size())) return false;
    DxfItem item;
    item.group = number;
    const char* const value = at;
    switch (valuesOfGroups[number]) {
      case DxfValue::kReal:
        item.kind = DxfItem::kReal;
        while (*at == ' ') ++at;
        if (!takeReal(at, item.real[0]) || (*at != '\n' && *at != '\r')) {
          // takeReal() may have stopped anywhere, so the line is parsed anew from its start. The
          // end of the line is found without the carriage return.
          at = endOfLine(value);
          if (!realIn({value, size_t(at - value - (at[-1] == '\r'))}, item.real[0])) return false;
        }
        break;
      case DxfValue::kHandle:
        item.kind = DxfItem::kHandle;
        // Sixteen digits fill 64 bits. Lowercase digits, blanks and longer numbers fail here or at
        // the line end and go to readTextGroup().
        for (; at - value < 16; ++at) {
          const int digit = isDigit(*at) ? *at - '0' : *at >= 'A' && *at <= 'F' ? *at - 'A' + 10 : -1;
          if (digit < 0) break;
          item.integer = int64_t(uint64_t(item.integer) << 4 | uint64_t(digit));  // all 64 bits may be in use
        }
        if (at == value) return false;
        break;
      case DxfValue::kText:
      case DxfValue::kBytes:
        at = endOfLine(at);
        at -= at != value && at[-1] == '\r';
        item.kind = valuesOfGroups[number] == DxfValue::kText ? DxfItem::kText : DxfItem::kHex;
        // Points into the file's data without a copy, so that data must outlive the item.
        item.text = value;
        item.length = uint32_t(std::min<size_t>(size_t(at - value), UINT32_MAX));
        break;
      default:
        while (*at == ' ') ++at;
        const bool isNegative = *at == '-';
        const char* const begin = at += isNegative;
        // Eighteen digits can't overflow int64_t. More of them leave the line unfinished, which
        // ends the fast path.
        for (; isDigit(*at) && at - begin < 18; ++at) item.integer = item.integer * 10 + (*at - '0');
        if (at == begin) return false;
        item.integer = inRangeOf(valuesOfGroups[number], isNegative ? -item.integer : item.integer);
        break;
    }
    at += *at == '\r';
    if (*at++ != '\n') return false;
    if (number == 0) {
      group_ = item;
      // Leaves the same state as readGroup(): groupStart_ at the number of this group and at_
      // behind its value.
      groupStart_ = std::exchange(at_, size_t(at - data));
      return true;
    }
    addItem(item);
  }
  return false;
}

static void numberOwnGroups(std::span<DxfItem> items) {
  for (DxfItem& item : items) {
    // Extended data starts at 1001 and keeps its numbers. The same numbers before it are the
    // object's own, and are renumbered so that the two can't be confused.
    if (item.group == 1001) return;
    if (item.group >= 1000 && item.group <= 1071) item.group = numberOfOwnGroup(item.group);
  }
}

bool DxfInput::next() {
  items_.clear();
  startsWithX_ = 0;
  // The group 0 that ended the previous object is still in group_ and gives the type of this one.
  // Only at the start or after goTo() must it be read first.
  if (isAtEnd_ || (!hasGroup_ && !readGroup())) return false;
  if (group_.group != 0) return fail();
  type_ = withoutBlanks({group_.text, group_.length});
  hasGroup_ = false;
  if (type_ == "EOF") return isAtEnd_ = true;  // ignores anything after it
  // readGroup() handles one unusual group, then the fast path gets another chance. So a single odd
  // line doesn't slow down the rest of the object.
  while (readPlainGroups() || readGroup()) {
    if (group_.group == 0) {
      numberOwnGroups(items_);
      return hasGroup_ = true;
    }
    addItem(group_);
  }
  numberOwnGroups(items_);
  // The end marker is missing. Truncated files mostly end within a line; otherwise the last object
  // is assumed to be complete.
  isAtEnd_ = true;
  if (type_ == "ENDSEC") return true;
  const bool isWhole = !items_.empty() && data_.find_first_not_of(" \t\r\n\x1A", groupStart_) == data_.npos &&
                       (codeBytes_ || data_.back() == '\n' || !hasHeader());
  // The missing end counts as damage even if the last object is still delivered.
  fail();
  return isWhole;
}

// Files from small scripts have no header.
bool DxfInput::hasHeader() const {
  constexpr size_t start = 1000;
  return data_.substr(0, start).find("HEADER") != data_.npos;
}

bool DxfInput::readGroup() {
  while (true) {
    groupStart_ = at_;
    group_ = {};
    const int before = damages();
    if (codeBytes_ ? readBinaryGroup() : readTextGroup()) {
      if (group_.group != remark) return true;
      // Other omitted groups also carry this number, set by passBlank() or for non-finite reals,
      // so the kind tells real remarks apart.
      if (group_.kind == DxfItem::kText) lastRemark_ = {group_.text, group_.length};
    } else if (damages() == before || !passDamage()) {
      return false;
    }
  }
}

static bool isTypeName(std::string_view text) {
  const auto isCapital = [](char c) { return c >= 'A' && c <= 'Z'; };
  // At least one capital is required, so that a plain number isn't taken for a type; 3DFACE is
  // one.
  return std::any_of(text.begin(), text.end(), isCapital) && std::all_of(text.begin(), text.end(), [&](char c) {
           return isCapital(c) || c == '_' || (c >= '0' && c <= '9');
         });
}

// Continues with the next group. If group numbers and values can't be told apart, continues with the next object.
bool DxfInput::passDamage() {
  if (codeBytes_) return findObject();
  std::string_view line;
  at_ = groupStart_;
  readLine(line);
  const size_t second = at_;
  readLine(line);
  // The damage was within the two lines of one group, so the next group follows as usual.
  if (isInStep(at_)) return true;
  // One line too many or too few shifts numbers and values by one, so this tries again one line
  // earlier.
  at_ = second;
  return isInStep(at_) || findObject();
}

// Whether group numbers are at the expected lines up to the next object.
bool DxfInput::isInStep(size_t at) const {
  constexpr int mostGroups = 200;
  for (int i = 0; i < mostGroups; ++i) {
    std::string_view lines[2];
    for (std::string_view& line : lines) {
      const size_t end = data_.find('\n', at);
      if (end == data_.npos) return false;
      line = withoutBlanks(data_.substr(at, end - at));
      if (line.ends_with('\r')) line.remove_suffix(1);
      at = end + 1;
    }
    int group = -1;
    const char* end = lines[0].data() + lines[0].size();
    const auto parsed = std::from_chars(lines[0].data(), end, group);
    if (parsed.ec != std::errc() || parsed.ptr != end || group < 0 || group > largestGroup) return false;
    // A group 0 settles the matter: with numbers and values swapped, its value would hardly be a
    // type name.
    if (group == 0) return isTypeName(lines[1]);
  }
  return true;
}

bool DxfInput::findObject() {
  if (codeBytes_) {
    const std::string_view mark("\0\0", size_t(codeBytes_));
    // Starts behind the damaged group's first byte, so that the same place isn't found again.
    for (size_t at = data_.find(mark, groupStart_ + 1); at != data_.npos; at = data_.find(mark, at + 1)) {
      const size_t begin = at + mark.size(), end = data_.find('\0', begin);
      constexpr size_t shortest = 3, longest = 64;
      // Zero bytes are common within binary numbers, so the length and the letters of the name
      // must confirm the match.
      if (end == data_.npos || end - begin < shortest || end - begin > longest) continue;
      if (isTypeName(data_.substr(begin, end - begin))) {
        at_ = at;
        return true;
      }
    }
    return false;
  }
  std::string_view line;
  for (size_t before = at_; readLine(line); before = at_) {
    if (withoutBlanks(line) != "0") continue;
    const size_t value = at_;
    if (readLine(line) && isTypeName(withoutBlanks(line))) {
      at_ = before;
      return true;
    }
    // Goes back to the line after the 0, since that may itself be the number: in 0, 0, LINE the
    // second 0 starts the object.
    at_ = value;
  }
  return false;
}

std::unique_ptr<GroupInput> DxfInput::another() const { return std::make_unique<DxfInput>(data_); }

void DxfInput::goTo(InputPlace place) {
  at_ = place == endOfInput ? data_.size() : place.at;
  // The stored group 0 belongs to the old position and must not start an object at the new one.
  hasGroup_ = isAtEnd_ = false;
}

InputPlace DxfInput::endOfPiece(InputPlace begin) {
  // Large enough that threads seldom wait for each other.
  const size_t size = std::clamp<size_t>(data_.size() / 64, 64 << 10, 1 << 20);
  at_ = data_.find('\n', begin.at + size);
  // Moves on to the start of an object, so that none is split between two pieces. The place found
  // is also where the next piece begins.
  return at_++ != data_.npos && findObject() ? InputPlace{0, at_} : endOfInput;
}

bool DxfInput::readLine(std::string_view& line) {
  if (at_ >= data_.size()) return false;
  const void* end = std::memchr(data_.data() + at_, '\n', data_.size() - at_);
  const size_t length = end ? static_cast<const char*>(end) - data_.data() - at_ : data_.size() - at_;
  line = data_.substr(at_, length);
  // The last line may lack its line feed, and at_ then stops at the end of the data.
  at_ += length + (end != nullptr);
  if (!line.empty() && line.back() == '\r') line.remove_suffix(1);
  return true;
}

bool DxfInput::readNumberLine() {
  std::string_view line;
  if (!readLine(line)) return false;
  line = withoutBlanks(line);
  if (line.empty()) {  // only blank lines may follow the last group
    // Returning false without damage tells readGroup() that the input has ended, while a blank
    // line amid groups is damage.
    return data_.find_first_not_of(" \t\r\n\x1A", at_) == data_.npos ? false : fail();
  }
  const char* end = line.data() + line.size();
  const auto parsed = std::from_chars(line.data(), end, group_.group);
  if (parsed.ec != std::errc() || parsed.ptr != end || group_.group < 0 || group_.group > largestGroup) return fail();
  return true;
}

// A missing number counts as an omitted group, except for coordinates and sizes. In extended data and xrecords the
// order of groups matters, so it is kept.
bool DxfInput::passBlank() {
  // A coordinate or size of 0 would distort the shape unnoticed, so a blank one is reported
  // instead.
  const bool isOfShape = group_.group >= 10 && group_.group < 60 && type_ != "SECTION" && type_ != "XRECORD";
  if (isOfShape) return fail();
  // readGroup() skips groups with this number, so the object looks as if the group had not been
  // written.
  if (group_.group < 1000 && type_ != "XRECORD") group_.group = remark;
  return true;
}

bool DxfInput::readTextGroup() {
  std::string_view line;
  if (!readNumberLine() || !readLine(line)) return false;
  group_.length = uint32_t(std::min<size_t>(line.size(), UINT32_MAX));
  const DxfValue kind = dxfValueOf(group_.group);
  if (kind == DxfValue::kText || kind == DxfValue::kBytes) {
    group_.kind = kind == DxfValue::kText ? DxfItem::kText : DxfItem::kHex;
    group_.text = line.data();
    return true;
  }
  // In a section header a value such as nan is treated like a blank one, so it is left out without
  // being reported as damage.
  const bool isBlank = withoutBlanks(line).empty() || (type_ == "SECTION" && isUnknown(line));
  if (kind == DxfValue::kReal) {
    group_.kind = DxfItem::kReal;
    if (!isBlank && !realIn(line, group_.real[0])) return fail();
  } else if (kind == DxfValue::kHandle) {
    uint64_t handle = 0;
    group_.kind = DxfItem::kHandle;
    if (!isBlank && !takeNumber(line, handle, 16)) {
      if (type_ != "DIMSTYLE") return fail();
      // Some programs write names of text styles and arrowheads here.
      group_.kind = DxfItem::kText;
      group_.text = line.data();
      return true;
    }
    group_.integer = int64_t(handle);
  } else {
    group_.kind = DxfItem::kInteger;
    if (!isBlank && !integerIn(line, group_.integer)) return fail();
    // The fast path applies the same rule, so a value doesn't depend on which path read it.
    group_.integer = inRangeOf(kind, group_.integer);
  }
  return isBlank ? passBlank() : true;
}

bool DxfInput::readBytes(size_t count, std::string_view& bytes) {
  // Compares with the bytes left instead of adding to at_, which could overflow.
  if (data_.size() - at_ < count) return fail();
  bytes = data_.substr(at_, count);
  at_ += count;
  return true;
}

template <class T>
bool DxfInput::readNumber(T& value) {
  std::string_view bytes;
  if (!readBytes(sizeof(T), bytes)) return false;
  // Values in the file aren't aligned, so they are copied and not accessed through a cast pointer.
  std::memcpy(&value, bytes.data(), sizeof(T));
  return true;
}

bool DxfInput::readBinaryGroup() {
  if (at_ >= data_.size()) return false;
  // In files with one-byte numbers, 255 announces a two-byte number: FF E8 03 is 1000. Starting at
  // 255 sends files with two-byte numbers down the same path.
  uint8_t shortNumber = 255;
  if (codeBytes_ == 1 && !readNumber(shortNumber)) return false;
  int16_t number = shortNumber;
  if (shortNumber == 255 && !readNumber(number)) return false;
  if (number < 0 || number > largestGroup) return fail();
  group_.group = number;

  // The argument passes the width in the file; its value is overwritten. Signed types keep the
  // sign when widened to 64 bits.
  const auto integer = [this]<class T>(T value) {
    if (!readNumber(value)) return false;
    group_.kind = DxfItem::kInteger;
    group_.integer = value;
    return true;
  };
  switch (dxfValueOf(number)) {
    case DxfValue::kInt16:
      return integer(int16_t());
    case DxfValue::kInt32:
      return integer(int32_t());
    case DxfValue::kInt64:
      return integer(int64_t());
    case DxfValue::kBool:
      return integer(int8_t());
    case DxfValue::kReal: {
      double value;
      if (!readNumber(value)) return false;
      group_.kind = DxfItem::kReal;
      group_.real[0] = value;
      if (std::isfinite(value)) return true;
      if (type_ != "SECTION") fail();
      // The eight bytes were read, so the input is still in step. The group is dropped like a
      // remark, and counts as damage except in a section header.
      group_.group = remark;
      return true;
    }
    case DxfValue::kBytes: {
      uint8_t length;
      std::string_view bytes;
      if (!readNumber(length) || !readBytes(length, bytes)) return false;
      group_.kind = DxfItem::kBytes;
      group_.text = bytes.data();
      group_.length = length;
      return true;
    }
    default:
      break;
  }
  const size_t end = data_.find('\0', at_);
  if (end == data_.npos) return fail();
  const std::string_view text = data_.substr(at_, end - at_);
  at_ = end + 1;
  if (dxfValueOf(number) == DxfValue::kHandle) {
    uint64_t handle = 0;
    // Reading goes on after a bad handle, because the zero byte has shown where the next group
    // starts.
    if (!text.empty() && !takeNumber(text, handle, 16)) fail();
    group_.kind = DxfItem::kHandle;
    group_.integer = int64_t(handle);
  } else {
    group_.kind = DxfItem::kText;
    group_.text = text.data();
    group_.length = uint32_t(std::min<size_t>(text.size(), UINT32_MAX));
  }
  return true;
}

DxfOutput::DxfOutput(OdDb::DwgVersion version, int decimals, std::wstring_view codePage)
    : text_(version, codePage), decimals_(decimals), shortNumbers_(version < OdDb::kR14) {
  if (isBinary()) data_.append(binaryName).append(binaryMark);
}

void DxfOutput::number(int group) {
  group = numberInFile(group);
  if (isBinary()) {
    if (!shortNumbers_) return raw(int16_t(group));
    // One byte suffices below 255. The value 255 itself must take the long form, since it marks
    // it.
    if (group < 255) return raw(uint8_t(group));
    raw(uint8_t(255));
    return raw(int16_t(group));
  }
  // Pads the number to a width of three, as is usual in DXF.
  if (group < 100) data_ += group < 10 ? "  " : " ";
  char digits[12];
  data_.append(digits, std::to_chars(digits, std::end(digits), group).ptr);
  data_ += "\r\n";
}

// Preserved data of other programs may use group numbers with another value type. In DXF this would be read as damage,
// so such groups are omitted.
static bool holds(int group, DxfValue kind) { return group >= 0 && group <= largestGroup && dxfValueOf(group) == kind; }

void DxfOutput::text(int group, std::wstring_view value) {
  // Other programs don't know comments in binary files.
  if (!holds(group, DxfValue::kText) || (group == remark && isBinary())) return;
  number(group);
  text_.encode(value, data_);
  if (isBinary())
    data_ += '\0';
  else
    data_ += "\r\n";
}

void DxfOutput::word(int group, std::string_view value) {
  constexpr size_t spare = 1 << 20;  // space for the next object
  // Room is made at the start of an object, and at least doubled, so that growing and its copy
  // stay rare.
  if (group == 0 && data_.capacity() - data_.size() < spare) {
    wanted_.add(data_.capacity());  // growing needs a copy
    data_.reserve(2 * data_.capacity() + spare);
  }
  number(group);
  data_ += value;
  if (isBinary())
    data_ += '\0';
  else
    data_ += "\r\n";
}

void DxfOutput::integer(int group, int64_t value) {
  if (group < 0 || group > largestGroup || dxfValueOf(group) == DxfValue::kBytes) return;
  // handle() writes these in hexadecimal, while the digits below are decimal.
  if (dxfValueOf(group) == DxfValue::kHandle) return handle(group, uint64_t(value));
  if (isBinary()) {
    number(group);
    switch (dxfValueOf(group)) {
      case DxfValue::kInt16:
        return raw(int16_t(value));
      case DxfValue::kInt32:
        return raw(int32_t(value));
      case DxfValue::kInt64:
        return raw(value);
      case DxfValue::kBool:
        return raw(int8_t(value));
      case DxfValue::kReal:
        // The width must follow the group's type and not the argument, or a reader would lose
        // step.
        return raw(double(value));
      default:
        break;
    }
    char digits[24];
    data_.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
    data_ += '\0';
    return;
  }
  char digits[24];
  word(group, {digits, size_t(std::to_chars(digits, std::end(digits), value).ptr - digits)});
}

void DxfOutput::real(int group, double value) {
  if (!holds(group, DxfValue::kReal)) return;
  // DXF has no notation for nan or infinity that readers accept as a coordinate.
  value = finiteOrZero(value);
  number(group);
  if (isBinary()) return raw(value);
  char digits[400];  // up to 309 digits before the decimal point and 16 after it
  // From 16 decimals on, the shortest text that reads back as the same double is written; below
  // that, a fixed number of decimals.
  char* end = decimals_ >= 16 ? std::to_chars(digits, std::end(digits), value).ptr
                              : std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, decimals_).ptr;
  const std::string_view text(digits, end - digits);
  data_ += text;
  // Marks the value as real: 5 becomes 5.0, while 1e+20 stays as it is.
  if (text.find_first_of(".e") == text.npos) data_ += ".0";
  data_ += "\r\n";
}

void DxfOutput::point(int group, const double* axes, int count) {
  if (!isFirstAxis(group)) return;
  // Each axis is ten above the one before: a point in group 11 goes to 11, 21 and 31.
  for (int i = 0; i < count; ++i) real(group + 10 * i, axes[i]);
}

void DxfOutput::handle(int group, uint64_t value) {
  // Text groups are allowed because an object's own handle, in 5 or 105, belongs to them.
  if (!holds(group, DxfValue::kHandle) && !holds(group, DxfValue::kText)) return;
  char digits[20];
  char* end = std::to_chars(digits, std::end(digits), value, 16).ptr;
  // std::to_chars() writes lowercase digits, but the fast path of the reader takes uppercase ones
  // only.
  std::transform(digits, end, digits, [](char c) { return c >= 'a' ? char(c - 'a' + 'A') : c; });
  word(group, {digits, size_t(end - digits)});
}

void DxfOutput::bytes(int group, std::span<const uint8_t> value) {
  if (!holds(group, DxfValue::kBytes)) return;
  // The loop runs at least once, so an empty value still writes its group, with no bytes in it.
  do {
    const auto chunk = value.first(std::min(value.size(), OdDbDxfFiler::kLargestChunk));
    value = value.subspan(chunk.size());
    number(group);
    if (isBinary()) {
      // The length takes one byte in the file, so a chunk must not exceed 255 bytes.
      raw(uint8_t(chunk.size()));
      data_.append(chunk.begin(), chunk.end());
      continue;
    }
    for (uint8_t byte : chunk) {
      data_ += "0123456789ABCDEF"[byte >> 4];
      data_ += "0123456789ABCDEF"[byte & 15];
    }
    data_ += "\r\n";
  } while (!value.empty());
}
