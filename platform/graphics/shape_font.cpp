/*
 * Reads shape fonts, either compiled or as source text, and turns their letters into polylines on
 * demand. readShapeFile picks a reader by the title in front of the 0x1A byte, and that reader
 * fills a ShapeFile, which the resulting ShapeFont owns. A request for a letter becomes a shape
 * number, then a cache lookup and, if that misses, a run of Pen over the movements; the lines and
 * final pen position become strokes and advance. The fonts share one cache limit, so drawing with
 * one font can discard glyphs of another, and a glyph pointer should be used before the next
 * request. damagedLineOfShapes uses the source reader alone.
 */
#include "graphics/shape_font.h"

#include <iconv.h>

#include <charconv>
#include <deque>
#include <set>
#include <tuple>

#include "core/missing_files.h"

ODRX_DEFINE_ABSTRACT(OdFont, OdRxObject)
ODRX_DEFINE_ABSTRACT(OdShxFont, OdFont)

namespace {

// The kind decides how Pen reads subshape numbers (one byte, or two in Unicode fonts) and how
// ShapeFont maps letters to shape numbers.
enum Kind { kShapes, kUnicodeFont, kBigFont };

// Views into the file's bytes. Shapes may overlap there.
struct ShapeSource {
  std::string_view name, movements;
};

struct ShapeFile {
  Kind kind = kShapes;
  std::vector<int> order;
  std::unordered_map<int, ShapeSource> shapes;
  int damagedLine = 0;            // first invalid line of a source file
  // A deque keeps its strings in place when it grows or is moved, so the views in `shapes` stay
  // valid even for short strings stored inside the string object. A vector would break them, and a
  // copy of a ShapeFile would still point into the original.
  std::deque<std::string> bytes;  // the file, and shapes compiled from source

  // A repeated number replaces the earlier shape but keeps its place in `order`, so `order` lists
  // a number once.
  void add(int number, ShapeSource shape) {
    if (shapes.insert_or_assign(number, shape).second) order.push_back(number);
  }
};

// Reads little-endian numbers; returns 0 beyond the end of the file.
class ByteReader {
 public:
  explicit ByteReader(std::string_view bytes, size_t at = 0) : bytes_(bytes), at_(at) {}
  // Subtracts instead of adding `count` to `at_`, so a huge count cannot wrap around. The first
  // test keeps the subtraction from going below zero.
  bool has(size_t count) const { return at_ <= bytes_.size() && bytes_.size() - at_ >= count; }
  uint32_t number(int size) {
    if (!has(size)) {
      // One past the end marks failure, and it lasts: has() is false from here on for nonzero and
      // zero counts alike. Callers can therefore read several fields and test failed() once.
      at_ = bytes_.size() + 1;
      return 0;
    }
    uint32_t value = 0;
    for (int i = 0; i < size; ++i) value |= uint32_t(uint8_t(bytes_[at_ + i])) << (8 * i);
    at_ += size;
    return value;
  }
  std::string_view take(size_t count) {
    if (!has(count)) {
      at_ = bytes_.size() + 1;
      return std::string_view();
    }
    at_ += count;
    return bytes_.substr(at_ - count, count);
  }
  bool failed() const { return at_ > bytes_.size(); }
  bool atEnd() const { return at_ >= bytes_.size(); }

 private:
  std::string_view bytes_;
  size_t at_;
};

// A record is a name, a zero byte and the movements. Without a zero byte the whole record counts
// as movements and the name is empty.
ShapeSource sourceOf(std::string_view record) {
  size_t nameEnd = record.find('\0');
  if (nameEnd == record.npos) return {"", record};
  return {record.substr(0, nameEnd), record.substr(nameEnd + 1)};
}

// Format: first, last, count; {number, length} of each shape; then the shapes.
bool readShapes(ByteReader in, ShapeFile& file) {
  in.number(2);
  in.number(2);
  uint32_t count = in.number(2);
  if (!in.has(count * 4)) return false;
  // The complete index comes before the first shape, so the lengths must be collected before
  // records can be cut off one after another.
  std::vector<std::pair<int, uint32_t>> index(count);
  for (auto& [number, length] : index) {
    number = int(in.number(2));
    length = in.number(2);
  }
  for (auto [number, length] : index) {
    std::string_view record = in.take(length);
    // A file cut short keeps the shapes read so far; the result is false only if there are none.
    if (in.failed()) break;
    file.add(number, sourceOf(record));
  }
  return !file.shapes.empty();
}

// Format: count, header record, then {number, length, shape} of each letter.
bool readUnicodeFont(ByteReader in, ShapeFile& file, int sizeOfCount) {
  uint32_t count = in.number(sizeOfCount), length = in.number(2);
  std::string_view own = in.take(length);
  if (in.failed()) return false;
  // The header record becomes shape 0. ShapeFont takes the font's name and measures from there,
  // and glyph() refuses letter 0 for that reason.
  file.add(0, sourceOf(own));
  // Starts at 1 because `count` includes the header record. Ending early between two letters is
  // accepted, but ending inside one makes the read fail.
  for (uint32_t i = 1; i < count && !in.atEnd(); ++i) {
    int number = int(in.number(2));
    std::string_view record = in.take(in.number(2));
    if (in.failed()) return false;
    file.add(number, sourceOf(record));
  }
  return true;
}

// Format: ranges of lead bytes, then an index of {number, length, position}.
bool readBigFont(std::string_view bytes, ByteReader in, ShapeFile& file) {
  in.number(2);
  uint32_t count = in.number(2), ranges = in.number(2);
  in.take(ranges * 4);
  if (!in.has(size_t(count) * 8)) return false;
  for (uint32_t i = 0; i < count; ++i) {
    int number = int(in.number(2));
    uint32_t length = in.number(2), position = in.number(4);
    if (!length || position >= bytes.size()) continue;
    // `position` counts from the start of the file, not from the index, which is why the complete
    // bytes are passed in beside the reader. substr shortens a record that runs past the end.
    file.add(number, sourceOf(bytes.substr(position, length)));
  }
  return !file.shapes.empty();
}

// Source format: "*number,length,name", followed by the pen movements as numbers. A leading 0 means hexadecimal
// ("054"); parentheses have no meaning.
bool readSource(std::string_view text, ShapeFile& file) {
  int number = -1, lineNumber = 0, heading = 0, length = 0;
  std::string_view name;
  std::string movements;
  auto check = [&](bool isSound, int line) {
    // Only the first problem found is kept, and reading goes on. A wrong length is noticed when
    // the shape ends, so a bad number inside the shape is reported in preference to its heading.
    if (!isSound && !file.damagedLine) file.damagedLine = line;
  };
  // Closes the shape in progress; runs at the next heading and once more after the last line. A
  // `number` of -1 means no shape is open, so whatever came before the first heading is dropped.
  auto finish = [&] {
    if (heading && file.kind == kShapes) {
      // The declared length counts movement bytes including the closing 0: "*65,3,a" needs three
      // numbers, the last of them 0.
      check(int(movements.size()) == length && movements.ends_with('\0'), heading);
    }
    if (number >= 0) file.add(number, {name, file.bytes.emplace_back(std::move(movements))});
    number = -1;
    name = {};
    movements.clear();
  };
  auto value = [&](std::string_view word) {
    bool minus = word.starts_with('-');
    if (minus) word.remove_prefix(1);
    // A single "0" stays decimal. "010" gives 16, "-010" gives -16, and "A" without a leading 0 is
    // damage because it is not decimal.
    bool hex = word.size() > 1 && word[0] == '0';
    int result = 0;
    const char* end = word.data() + word.size();
    const auto [stop, error] = std::from_chars(word.data(), end, result, hex ? 16 : 10);
    check(error == std::errc() && stop == end, lineNumber);
    return minus ? -result : result;
  };
  while (!text.empty()) {
    std::string_view line = text.substr(0, text.find('\n'));
    // The min covers a last line without a line break, where there is no extra character to
    // remove.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    line = line.substr(0, line.find(';'));
    ++lineNumber;
    if (line.starts_with('*')) {
      finish();
      heading = lineNumber;
      line.remove_prefix(1);
      // A missing comma is placed at the end of the line, so the substr calls below stay in range
      // and `second < line.size()` tells whether both commas exist.
      size_t comma = std::min(line.find(','), line.size()), second = std::min(line.find(',', comma + 1), line.size());
      bool isFont = line.substr(0, comma) == "UNIFONT";
      if (isFont) file.kind = kUnicodeFont;
      number = isFont ? 0 : value(line.substr(0, comma));
      check(second < line.size(), lineNumber);
      length = second < line.size() ? value(line.substr(comma + 1, second - comma - 1)) : 0;
      if (second < line.size()) name = line.substr(second + 1);
      while (!name.empty() && uint8_t(name.back()) <= ' ') name.remove_suffix(1);
      continue;
    }
    for (size_t i = 0; i < line.size();) {
      size_t from = line.find_first_of("-0123456789ABCDEFabcdef", i);
      // Text between numbers may hold only separators. If no number follows, `from` is npos and
      // the check covers the rest of the line.
      check(line.substr(i, from - i).find_first_not_of(" \t\r,()") == line.npos, lineNumber);
      if (from == line.npos) break;
      i = std::min(line.find_first_not_of("-0123456789ABCDEFabcdef", from), line.size());
      int number16 = value(line.substr(from, i - from));
      // Shape bytes may be written signed or unsigned, so -1 and 255 both give the byte 0xFF.
      // Numbers before the first heading count as damage.
      check(heading && (file.kind != kShapes || (number16 >= -128 && number16 <= 255)), lineNumber);
      movements.push_back(char(number16));
    }
  }
  finish();
  return !file.shapes.empty();
}

// Interprets the pen movements of a shape and collects its lines. `steps` limits the work, because shapes may call each
// other.
class Pen {
 public:
  Pen(const ShapeFile& file, bool vertical, int steps) : file_(file), vertical_(vertical), steps_(steps) {}

  void run(std::string_view movements, int depth = 0) {
    if (depth > 8) return;
    auto* at = reinterpret_cast<const uint8_t*>(movements.data());
    auto* end = at + movements.size();
    auto next = [&]() -> int {
      // Returns 0 once the bytes or steps run out. Since a pair of zeros ends the lists of codes 9
      // and 13, those loops stop too.
      if (at >= end || steps_ <= 0) return 0;
      --steps_;
      return *at++;
    };
    auto signedNext = [&] { return int(int8_t(next())); };
    bool skipped = false;
    while (at < end && steps_ > 0) {
      int code = next();
      // The flag holds for one command. A skipped command still reads its operands, as they would
      // otherwise be taken for commands.
      bool skip = std::exchange(skipped, false);  // code 14: the next command is for vertical text only
      if (code > 15) {
        static constexpr double along[] = {1, 1, 1, 0.5, 0, -0.5, -1, -1, -1, -1, -1, -0.5, 0, 0.5, 1, 1};
        double length = code >> 4;
        // The high four bits are the length, the low four one of 16 directions. Adding 12 goes
        // back a quarter turn in the table, which gives y from the same values. 0x24 moves by (0,
        // 2), and 0x32 by (3, 3), so diagonals are longer than their length says.
        if (!skip) line(length * along[code & 15], length * along[(code + 12) & 15]);
        continue;
      }
      switch (code) {
        case 0:
          return;
        case 1:
          if (!skip) penDown();
          break;
        case 2:
          if (!skip) penUp();
          break;
        case 3:
          // A zero divisor is ignored. The new scale also outlasts the subshape that sets it,
          // unless that subshape is drawn into a box.
          if (int divisor = next(); divisor && !skip) scale_ /= divisor;
          break;
        case 4:
          if (int factor = next(); factor && !skip) scale_ *= factor;
          break;
        case 5:
          // The stack is shared with subshapes, and pushes beyond 64 positions are dropped.
          if (!skip && stack_.size() < 64) stack_.push_back(position_);
          break;
        case 6:
          if (!skip && !stack_.empty()) {
            jump(stack_.back());
            stack_.pop_back();
          }
          break;
        case 7:
          subshape(next, skip, depth);
          break;
        case 8: {
          int x = signedNext(), y = signedNext();
          if (!skip) line(x, y);
          break;
        }
        case 9:
          for (int x = signedNext(), y = signedNext(); x || y; x = signedNext(), y = signedNext()) {
            if (!skip) line(x, y);
          }
          break;
        case 10: {
          int radius = next(), octants = signedNext();
          if (!skip) octantArc(radius, octants, 0, 0);
          break;
        }
        case 11: {
          // Separate declarators are evaluated from left to right, which keeps the bytes in order.
          // As arguments of one call, their order would be unspecified.
          int startOffset = next(), endOffset = next(), high = next(), low = next(), octants = signedNext();
          if (!skip) octantArc(high * 256 + low, octants, startOffset, endOffset);
          break;
        }
        case 12: {
          int x = signedNext(), y = signedNext(), bulge = signedNext();
          if (!skip) bulgeArc(x, y, bulge);
          break;
        }
        case 13:
          for (int x = signedNext(), y = signedNext(); x || y; x = signedNext(), y = signedNext()) {
            int bulge = signedNext();
            if (!skip) bulgeArc(x, y, bulge);
          }
          break;
        case 14:
          skipped = !vertical_;
          break;
      }
    }
  }

  std::vector<OdGePoint2dArray> lines() {
    penUp();
    return std::move(lines_);
  }
  OdGePoint2d position() const { return position_; }
  int stepsLeft() const { return std::max(steps_, 0); }

 private:
  template <class Next>
  void subshape(Next next, bool skip, int depth) {
    int number = next();
    OdGeVector2d corner;
    double width = 0, height = 0;
    if (file_.kind == kUnicodeFont) number = number * 256 + next();
    if (file_.kind == kBigFont && number == 0) {  // big fonts can scale a subshape into a box
      number = next();
      number = number * 256 + next();
      corner.x = int8_t(next());
      corner.y = int8_t(next());
      width = next();
      height = next();
    }
    auto shape = file_.shapes.find(number);
    // Tested only after the operands are read, so a skipped or unknown subshape leaves the caller
    // at the next command.
    if (skip || shape == file_.shapes.end()) return;
    OdGePoint2d start = position_;
    double scale = scale_;
    if (width > 0) {
      double above = 0;
      if (auto own = file_.shapes.find(0); own != file_.shapes.end() && !own->second.movements.empty()) {
        above = uint8_t(own->second.movements[0]);
      }
      // Ends the current line but leaves the pen down, so no line is drawn from the old position
      // to the box corner.
      if (penIsDown_) {
        penUp();
        penIsDown_ = true;
      }
      position_ += corner * scale_;
      if (above > 0) {
        // `above` is the first byte of shape 0, the height the shapes are designed for. With above
        // 16, height 8 and width 4, scale and stretch are both 0.5: 16 units up become 8, and 16
        // across become 4.
        scale_ *= height / above;
        stretch_ = width / std::max(height, 1.0);
      }
    }
    // A subshape without a box continues at the caller's position and leaves position, scale and
    // pen state changed for the caller.
    run(shape->second.movements, depth + 1);
    if (width > 0) {
      jump(start);
      scale_ = scale;
      stretch_ = 1;
    }
  }

  void penDown() { penIsDown_ = true; }
  void penUp() {
    penIsDown_ = false;
    // Lines of fewer than two points are dropped. The clear() afterwards makes the moved-from
    // array usable again.
    if (current_.size() > 1) lines_.push_back(std::move(current_));
    current_.clear();
  }
  void jump(OdGePoint2d to) {
    bool down = penIsDown_;
    penUp();
    position_ = to;
    penIsDown_ = down;
  }
  void moveTo(OdGePoint2d to) {
    if (penIsDown_) {
      // The starting point is added only when something is drawn from it, so moves with the pen up
      // leave no stray points.
      if (current_.empty()) current_.push_back(position_);
      current_.push_back(to);
      --steps_;
    }
    position_ = to;
  }
  void line(double x, double y) { moveTo(position_ + OdGeVector2d(x * stretch_, y) * scale_); }

  void arc(OdGePoint2d center, double radius, double from, double sweep) {
    // Pieces span at most 11.25 degrees: a quarter circle gets 8 + 1 = 9 of them. The last one
    // ends exactly at `from + sweep`.
    int steps = std::clamp(int(std::abs(sweep) / (OdaPI / 16)) + 1, 2, 64);
    for (int i = 1; i <= steps; ++i) {
      double angle = from + sweep * i / steps;
      moveTo(center + OdGeVector2d(std::cos(angle) * stretch_, std::sin(angle)) * radius);
    }
  }
  // `octants`: the sign means clockwise, followed by the starting octant and the number of octants. Offsets are in
  // 1/256 octant.
  void octantArc(double radius, int octants, int startOffset, int endOffset) {
    bool clockwise = octants < 0;
    int code = std::abs(octants), first = (code >> 4) & 7, count = code & 7;
    // A count of 0 means all eight octants, a full circle.
    if (!count) count = 8;
    double octant = OdaPI / 4, direction = clockwise ? -1 : 1;
    double from = (first + direction * startOffset / 256.0) * octant;
    // With first octant 1, count 2 and no offsets, the arc runs from 45 to 135 degrees. An end
    // offset of 128 stops halfway through the last octant, at 112.5; an end offset of 0 means that
    // octant is drawn whole.
    double to = (first + direction * (count - (endOffset ? 1 - endOffset / 256.0 : 0))) * octant;
    double r = radius * scale_;
    // The centre is chosen so that the current position lies on the circle at angle `from`; the
    // arc then starts without a jump.
    OdGePoint2d center = position_ - OdGeVector2d(std::cos(from) * stretch_, std::sin(from)) * r;
    arc(center, r, from, to - from);
  }
  void bulgeArc(int x, int y, int bulge) {
    // Both cases would fail below: a zero bulge divides by zero, and a zero chord has no
    // direction.
    if (!bulge || (!x && !y)) return line(x, y);
    OdGeVector2d chord = OdGeVector2d(x, y) * scale_;
    // The bulge is the tangent of a quarter of the sweep, scaled to 127. At 127, b is 1: the sweep
    // is half a circle, the radius half the chord, and the centre its midpoint. The clamp brings
    // -128 into this range.
    double b = std::clamp(bulge, -127, 127) / 127.0, length = chord.length();
    double radius = length * (1 + b * b) / (4 * std::abs(b)), sweep = 4 * std::atan(b);
    OdGePoint2d center = position_ + chord * 0.5 + chord.perpVector() * ((1 - b * b) / (4 * b));
    arc(center, radius, (position_ - center).angle(), sweep);
  }

  const ShapeFile& file_;
  bool vertical_, penIsDown_ = true;
  double scale_ = 1, stretch_ = 1;
  int steps_;
  OdGePoint2d position_;
  std::vector<OdGePoint2d> stack_;
  OdGePoint2dArray current_;
  std::vector<OdGePoint2dArray> lines_;
};

// Big fonts use double-byte code pages. Returns the letter's codes in all of them.
std::vector<int> doubleByteCodes(char32_t letter) {
  std::vector<int> codes;
  for (const char* page : {"GB18030", "BIG5", "CP932", "CP949"}) {
    iconv_t converter = iconv_open(page, "UTF-32LE");
    if (converter == iconv_t(-1)) continue;
    char out[8], *from = reinterpret_cast<char*>(&letter), *to = out;
    size_t left = sizeof letter, room = sizeof out;
    // Accepts two-byte results only. This leaves out single-byte letters and the four-byte codes
    // of GB18030.
    if (iconv(converter, &from, &left, &to, &room) != size_t(-1) && to == out + 2) {
      codes.push_back(uint8_t(out[0]) << 8 | uint8_t(out[1]));
    }
    iconv_close(converter);
  }
  return codes;
}

class ShapeFont final : public OdShxFont {
 public:
  explicit ShapeFont(ShapeFile file) : file_(std::move(file)) {
    // The shared set holds addresses, so the destructor must remove this one, and copying is
    // deleted.
    all().insert(this);
    auto own = file_.shapes.find(0);
    if (own == file_.shapes.end()) return;  // a file with symbols only
    const std::string_view values = own->second.movements;
    // A short header record reads as zeros. An `above_` of 0 then makes glyph() return null.
    auto value = [&](size_t i) { return i < values.size() ? uint8_t(values[i]) : 0; };
    above_ = value(0);
    below_ = value(1);
    vertical_ = (value(2) & 2) != 0;
    if (file_.kind == kBigFont && values.size() > 4) {
      above_ = value(0);
      below_ = 0;
    }
  }

  ~ShapeFont() override { all().erase(this); }
  ShapeFont(const ShapeFont&) = delete;

  double descent() const override { return above_ > 0 ? below_ / above_ : 0; }
  bool isVertical() const override { return vertical_; }
  std::vector<OdString> getFontNames() const override {
    auto own = file_.shapes.find(0);
    return own == file_.shapes.end() ? std::vector<OdString>() : std::vector<OdString>{fromUtf8(own->second.name)};
  }
  std::vector<int> shapeNumbers() const override { return file_.order; }
  OdString getName(int number) const override {
    auto shape = file_.shapes.find(number);
    return shape == file_.shapes.end() ? OdString() : fromUtf8(shape->second.name);
  }
  int findShape(std::wstring_view name) const override {
    // Misses are stored as -1 as well, so an unknown name is searched for only once.
    const auto [known, isNew] = found_.try_emplace(OdString(name), -1);
    if (!isNew) return known->second;
    const size_t most = name.size() * 4;  // UTF-8 length limit: skips the slower comparison
    const auto isMeant = [&](int number) {
      return file_.shapes.at(number).name.size() <= most && equalNoCase(getName(number), name);
    };
    const auto found = std::ranges::find_if(file_.order, isMeant);
    return known->second = found == file_.order.end() ? -1 : *found;
  }
  // Symbols keep the units of the file, while glyph() divides by `above_` to give letters a height
  // of 1.
  const Glyph* shape(int number) const override { return drawn(number, false, 1); }

  const Glyph* glyph(char32_t letter, bool vertical) const override {
    if (above_ <= 0 || letter == 0) return nullptr;
    // A font without vertical text is drawn horizontally, and both requests then share one cache
    // entry.
    return drawn(numberOf(letter), vertical && vertical_, 1 / above_);
  }

 private:
  // Non-Unicode fonts have these letters at different positions.
  int numberOf(char32_t letter) const {
    if (file_.kind == kBigFont && letter > 127) {
      for (int code : doubleByteCodes(letter)) {
        if (file_.shapes.contains(code)) return code;
      }
      // No shape has a negative number, so drawn() returns null for -1.
      return -1;
    }
    // A shape stored under the letter's own number wins; the replacements below are tried only
    // when there is none.
    if (file_.kind != kShapes || file_.shapes.contains(int(letter))) return int(letter);
    switch (letter) {
      case 0xB0:
        return 127;
      case 0xB1:
        return 128;
      case 0x2205:
      case 0x2300:
      case 0xD8:
        return 129;
      default:
        return int(letter);
    }
  }

  void reportIncomplete() const {
    for (const OdString& name : getFontNames()) noteMissingFile(name);
  }

  // All fonts share a limit for cached glyphs. When it is reached, the cache is cleared and glyphs are created again on
  // demand.
  static std::set<const ShapeFont*>& all() {
    static auto& fonts = *new std::set<const ShapeFont*>;  // never destroyed, because fonts may outlive static objects
    return fonts;
  }
  static void makeRoom() {
    constexpr int most = 1 << 25;  // measured in steps of Pen
    int taken = 0;
    for (const ShapeFont* font : all()) taken += font->stepsKept_;
    // Runs before a glyph is drawn, so the new glyph is not cleared at once. The total can exceed
    // the limit by no more than one glyph's steps and stays within int.
    if (taken > most)
      for (const ShapeFont* font : all()) {
        font->glyphs_.clear();
        font->stepsKept_ = 0;
      }
  }

  const Glyph* drawn(int number, bool vertical, double scale) const {
    // The scale is part of the key because shape() and glyph() can ask for the same number in
    // different sizes.
    const std::tuple key(number, vertical, scale);
    if (const auto known = glyphs_.find(key); known != glyphs_.end()) return &known->second;
    const auto source = file_.shapes.find(number);
    if (source == file_.shapes.end()) return nullptr;
    // Comes after the cache lookup, so glyphs already drawn remain available when the steps are
    // used up. Drawing again after a cleared cache costs steps again.
    if (stepsLeft_ <= 0) {  // the built-in font is used instead
      reportIncomplete();
      return nullptr;
    }
    makeRoom();
    constexpr int most = 1 << 14;  // steps per letter
    Pen pen(file_, vertical, most);
    pen.run(source->second.movements);
    // A letter that reaches the limit is cut off there and kept as far as it was drawn.
    const int steps = most - pen.stepsLeft();
    stepsLeft_ -= steps;
    stepsKept_ += steps;
    Glyph glyph;
    glyph.advance = pen.position().asVector() * scale;
    glyph.strokes = pen.lines();
    for (auto& stroke : glyph.strokes) {
      for (OdGePoint2d& p : stroke) {
        p = {p.x * scale, p.y * scale};
        glyph.box.addPoint(p);
      }
    }
    // Map entries stay in place when others are added, so the pointer holds until the cache is
    // cleared.
    return &glyphs_.emplace(key, std::move(glyph)).first->second;
  }

  ShapeFile file_;
  double above_ = 0, below_ = 0;
  bool vertical_ = false;
  // Steps left for the lifetime of the font, and steps used by cached glyphs.
  mutable int stepsLeft_ = 1 << 24, stepsKept_ = 0;
  mutable std::map<std::tuple<int, bool, double>, Glyph> glyphs_;
  mutable std::map<OdString, int> found_;  // cache of searched names
};

}  // namespace

std::shared_ptr<const OdShxFont> readShapeFile(std::string data) {
  ShapeFile file;
  const std::string& bytes = file.bytes.emplace_back(std::move(data));
  size_t start = bytes.substr(0, 64).find('\x1A');
  // Without 0x1A in the first 64 bytes the title is empty, and the compiled formats are ruled out.
  // `start + 1` is therefore used only when `start` is a real position.
  std::string_view title = std::string_view(bytes).substr(0, start == bytes.npos ? 0 : start);
  bool ok = false;
  if (title.find("bigfont") != title.npos) {
    file.kind = kBigFont;
    ok = readBigFont(bytes, ByteReader(bytes, start + 1), file);
  } else if (title.find("unifont") != title.npos) {
    file.kind = kUnicodeFont;
    ok = readUnicodeFont(ByteReader(bytes, start + 1), file, 4);
    if (!ok) {
      // The count may take four bytes or two. A failed first try can leave letters behind, which
      // must go before the second; `bytes` stays because the views need it.
      file.shapes.clear();
      file.order.clear();
      ok = readUnicodeFont(ByteReader(bytes, start + 1), file, 2);
    }
  } else if (title.find("shapes") != title.npos) {
    ok = readShapes(ByteReader(bytes, start + 1), file);
  } else if (start == bytes.npos && bytes.find('*') != bytes.npos) {
    ok = readSource(bytes, file);
  }
  return ok ? std::make_shared<ShapeFont>(std::move(file)) : nullptr;
}

// Line numbers start at 1, and 0 means that no damage was found. The views into `source` do not
// outlive this call.
int damagedLineOfShapes(std::string_view source) {
  ShapeFile file;
  readSource(source, file);
  return file.damagedLine;
}
