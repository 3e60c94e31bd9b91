#include "database/files/dwg_source.h"

#include <charconv>
#include <cmath>
#include <map>

#include "database/files/dwg_class_layouts.h"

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

std::string_view DwgSource::plainText(BitInput& from, size_t size) {
  if (size > from.left() / 8) {
    from.skip(SIZE_MAX);
    return {};
  }
  char* const begin = groups.room(size);
  from.bytes(begin, size);
  return std::string_view(begin, size).substr(0, std::string_view(begin, size).find('\0'));
}

std::string_view DwgSource::text() {
  if (since(OdDb::k2007)) return wideText(texts, uint16_t(texts.shortInt16()));
  return plainText(data, uint16_t(data.shortInt16()));
}

// A colour: its index, and the exact colour and names if it has them.
void DwgSource::color(int group, BitInput& from) {
  enum { kByLayer = 0xC0, kByBlock = 0xC1, kExact = 0xC2, kByNumber = 0xC3, kNone = 0xC8 };
  enum { kNamed = 1, kInBook = 2 };
  const int64_t index = from.shortInt16();
  const uint32_t value = uint32_t(from.shortInt32());
  const unsigned kind = value >> 24, names = from.byte();
  const std::string_view name = names & kNamed ? text() : std::string_view();
  const std::string_view book = names & kInBook ? text() : std::string_view();
  if (!group) return;
  const auto nearest = [&] {
    return OdCmEntityColor(uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value)).colorIndex();
  };
  groups.integer(group, kind == kByLayer    ? 256
                        : kind == kByBlock  ? 0
                        : kind == kNone     ? 257
                        : kind == kByNumber ? value & 0xFF
                        : index             ? index
                                            : nearest());
  if (kind != kExact) return;
  constexpr int background = 70, firstOfDimension = 176, lastOfDimension = 178;
  constexpr int exactOfDimension = 250;  // distance of the groups
  if (group == background) return;
  if (group >= firstOfDimension && group <= lastOfDimension)
    return groups.integer(group + exactOfDimension, int32_t(value));
  groups.integer(group + exactColorGroup, value & 0xFFFFFF);
  if (name.empty() && book.empty()) return;
  char* const both = groups.room(book.size() + 1 + name.size());
  char* end = std::copy(book.begin(), book.end(), both);
  if (!book.empty()) *end++ = '$';
  end = std::copy(name.begin(), name.end(), end);
  groups.text(group + exactColorGroup + 10, {both, size_t(end - both)});
}

// ---- Fields ----

enum DwgFields::Code : uint8_t {
  kBit,
  kNoBit,
  kTwoBits,
  kByte,
  kInt16,
  kInt32,
  kShortInt16,
  kShortInt32,
  kInt64,
  kShortReal,
  kReal,
  kAngle,
  kPlainAngle,
  kThickness,
  kDirection,
  kShortPoint,
  kPoint2,
  kPoint3,
  kPointAbove,  // with the height that was read before
  kElevation,
  kHeightOfNext,
  kHeightOfLast,
  kColor,
  kNewColor,
  kColorValue,
  kText,
  kPlainText,
  kFixedText,
  kBytes,
  kReference,
  kHandle,
  kNameOfRecord,
  kConstant,
  kLiteral,
  kMarker,
  kRepeat,
  kIfSet,
  kIfEqual,
  kIfHas,
  kSet,
  kHold,
  kHeld,
  kFunction
};

class DwgFields::Parser {
 public:
  Parser(std::vector<Step>& steps, OdDb::DwgVersion version) : steps_(steps), version_(version) {}

  void add(std::string_view fields) {
    while (!fields.empty()) {
      const std::string_view word = fields.substr(0, fields.find(' '));
      fields.remove_prefix(std::min(fields.size(), word.size() + 1));
      if (!word.empty()) take(word);
    }
  }

 private:
  static constexpr size_t none = SIZE_MAX, plain = none - 1;  // brackets without a step

  void take(std::string_view word) {
    if (word == ")") {
      if (open_.empty()) return;
      if (open_.back() < plain) {
        steps_[open_.back()].end = uint32_t(steps_.size());
        repeats_ -= steps_[open_.back()].code == kRepeat;
      }
      leftOut_ -= leftOut_ > 0;
      return open_.pop_back();
    }
    const bool isHeld = takeVersions(word).has(version_), opens = word.ends_with('(');
    if (opens && (leftOut_ || !isHeld)) {
      ++leftOut_;
      return open_.push_back(none);
    }
    if (leftOut_ || !isHeld) return;
    if (opens) return begin(word.substr(0, word.size() - 1));
    const size_t quote = word.find('\''), colon = word.find(':');
    if (word[0] == '@') {
      steps_.push_back({.code = kMarker, .group = 100, .text = word.substr(1)});
    } else if (word[0] == '~') {
      const size_t name = word.find('#');
      Step step{.code = kFunction, .function = functionOfDwgLayouts(word.substr(1, name - 1))};
      if (name != word.npos) step.name = numberOf(word.substr(name + 1));
      steps_.push_back(step);
    } else if (word[0] == '#') {
      steps_.push_back({.code = kSet, .name = numberOf(word.substr(1))});
    } else if (word == "held") {
      steps_.push_back({.code = kHeld});
    } else if (quote != word.npos) {
      steps_.push_back(
          {.code = kLiteral, .group = group(word), .text = word.substr(quote + 1, word.size() - quote - 2)});
    } else if (colon != word.npos) {
      field(word, colon);
    } else {
      const std::string_view part = partOfDwgLayouts(word);
      if (part.empty()) throw OdError(eInvalidInput);  // a mistake in the layouts
      add(part);
    }
  }

  void begin(std::string_view test) {
    Step step{.code = kIfSet};
    if (test.empty()) return open_.push_back(plain);
    if (test.starts_with("hold") || test == "drop") {
      step.code = kHold;
      step.number = test == "drop" ? -1 : test == "hold" ? 0 : test.back() - '1';
    } else if (test.ends_with('*')) {
      step.code = kRepeat;
      test.remove_suffix(1);
      if (std::from_chars(test.data(), test.data() + test.size(), step.number).ec != std::errc())
        step.name = numberOf(test);
    } else {
      test.remove_suffix(1);
      const size_t sign = test.find_first_of("=&");
      step.isNot = test[0] == '!';
      if (sign != test.npos) {
        step.code = test[sign] == '=' ? kIfEqual : kIfHas;
        std::from_chars(test.data() + sign + 1, test.data() + test.size(), step.number);
      }
      step.name = numberOf(test.substr(0, sign).substr(step.isNot));
    }
    repeats_ += step.code == kRepeat;
    open_.push_back(steps_.size());
    steps_.push_back(step);
  }

  void field(std::string_view word, size_t colon) {
    Step step{.code = kBit, .group = group(word)};
    std::string_view code = word.substr(colon + 1);
    step.mayBeZero = !code.ends_with('?');
    if (!step.mayBeZero) code.remove_suffix(1);
    const size_t name = code.find('#'), usual = code.find('=');
    if (const size_t bar = word.substr(0, colon).find('|'); bar != word.npos) step.bit = group(word.substr(bar + 1));
    if (usual == 0) std::from_chars(code.data() + 1, code.data() + code.size(), step.number);
    if (name != code.npos) step.name = numberOf(code.substr(name + 1, code.find('/') - name - 1));
    if (code.ends_with("/8")) step.number = 8;
    code = code.substr(0, std::min(name, usual));
    step.hasNull = repeats_ > 0;
    const bool isSecond = colon > 0 && word[colon - 1] == 'b';
    if (isSecond) steps_.push_back({.code = kConstant, .group = step.group});
    const bool isR14 = version_ < OdDb::k2000;
    const bool isHeight = colon > 0 && word[colon - 1] == 'z';
    step.code = usual == 0 ? kConstant : name == 0 ? kBytes : isHeight ? heightOf(step.group) : codeOf(code);
    if (step.code == kFixedText) std::from_chars(code.data() + 1, code.data() + code.size(), step.number);
    if (isR14 && step.code == kThickness) step.code = kShortReal;
    if (isR14 && step.code == kDirection) step.code = kShortPoint;
    if (version_ < OdDb::k2004 && step.code == kColor) step.code = kShortInt16;
    if (code == "N") {
      steps_.push_back({.code = kText, .group = step.group});
      return add("2007-:B :BS 2007-:B :H5");
    }
    if (step.code == kPoint2 && !steps_.empty() && steps_.back().code == kElevation &&
        steps_.back().group == step.group) {
      steps_.back().code = kHeightOfNext;
      isAbove_ = true;
    }
    if (step.code == kPoint2 && isAbove_) step.code = kPointAbove;
    steps_.push_back(step);
  }

  Code heightOf(int group) const {
    const bool isOfLast = !steps_.empty() && steps_.back().code == kPoint2 && steps_.back().group == group;
    return isOfLast ? kHeightOfLast : kElevation;
  }

  static Code codeOf(std::string_view code) {
    static constexpr std::pair<std::string_view, Code> codes[] = {
        {"B", kBit},        {"NB", kNoBit},      {"BB", kTwoBits},    {"RC", kByte},         {"RS", kInt16},
        {"RL", kInt32},     {"BS", kShortInt16}, {"BL", kShortInt32}, {"BLD", kShortInt32},  {"BLL", kInt64},
        {"BD", kShortReal}, {"RD", kReal},       {"A", kAngle},       {"RA", kPlainAngle},   {"2RH", kPointAbove},
        {"TV", kPlainText}, {"BT", kThickness},  {"BE", kDirection},  {"3BD", kShortPoint},  {"2RD", kPoint2},
        {"3RD", kPoint3},   {"CMC", kColor},     {"CMT", kNewColor},  {"CV", kColorValue},   {"T", kText},
        {"LT", kText},      {"N", kText},        {"HD", kHandle},     {"HN", kNameOfRecord}, {"H", kReference},
        {"H2", kReference}, {"H3", kReference},  {"H4", kReference},  {"H5", kReference}};
    return code[0] == 'F' ? kFixedText : valueInDwgLayouts<Code>(codes, code);
  }

  static int16_t group(std::string_view word) {
    int16_t number = 0;
    std::from_chars(word.data(), word.data() + word.size(), number);
    return number;
  }

  uint8_t numberOf(std::string_view name) {  // from 1 on
    const size_t number = size_t(std::ranges::find(names_, name) - names_.begin());
    if (number == names_.size()) names_.push_back(name);
    return uint8_t(number + 1);
  }

  std::vector<Step>& steps_;
  const OdDb::DwgVersion version_;
  std::vector<size_t> open_;  // brackets, by their steps
  int leftOut_ = 0;           // brackets around what this version lacks
  int repeats_ = 0;
  bool isAbove_ = false;
  std::vector<std::string_view> names_;
};

struct DwgFields::Run {
  explicit Run(DwgSource& source) : source(source) {}
  DwgSource& source;
  int64_t values[64] = {};
  double height = 0;
  std::vector<DxfItem> held[7] = {};
};

DwgFields::DwgFields(std::string_view fields, OdDb::DwgVersion version) { Parser(steps_, version).add(fields); }

void DwgFields::read(DwgSource& source) const {
  Run run{source};
  this->run(run, 0, steps_.size());
  for (const auto& held : run.held) source.groups.items.insert(source.groups.items.end(), held.begin(), held.end());
}

void DwgFields::run(Run& run, size_t at, size_t end) const {
  std::vector<DxfItem>& items = run.source.groups.items;
  while (at < end) {
    const Step& step = steps_[at++];
    const int64_t value = run.values[step.name];
    if (step.code < kRepeat) {
      read(run, step);
    } else if (step.code == kRepeat) {
      for (int64_t left = step.name ? value : step.number; left > 0 && !run.source.isOverrun(); --left)
        this->run(run, at, step.end);
      at = step.end;
    } else if (step.code == kHold) {
      const size_t first = items.size();
      this->run(run, at, step.end);
      if (step.number >= 0) {
        std::vector<DxfItem>& held = run.held[step.number];
        held.insert(held.end(), items.begin() + ptrdiff_t(first), items.end());
      }
      items.resize(first);
      at = step.end;
    } else if (step.code == kHeld) {
      items.insert(items.end(), run.held[0].begin(), run.held[0].end());
      run.held[0].clear();
    } else if (step.code == kSet) {
      run.values[step.name] = 1;
    } else if (step.code == kFunction) {
      if (step.function) step.function(run.source);
      run.values[step.name] = run.source.kept;
    } else {
      const bool isTrue = step.code == kIfSet   ? value != 0
                          : step.code == kIfHas ? (value & step.number) != 0
                                                : value == step.number;
      if (isTrue == step.isNot) at = step.end;
    }
  }
}

void DwgFields::read(Run& run, const Step& step) const {
  DwgSource& source = run.source;
  BitInput& data = source.data;
  GroupList& groups = source.groups;
  const int group = step.group;
  double axes[3] = {};
  const auto whole = [&](int64_t value) {
    run.values[step.name] = value;
    if (!group || (!value && !step.mayBeZero)) return;
    if (!step.bit) return groups.integer(group, value);
    groups.addBit(group, value ? step.bit : 0);
  };
  const auto real = [&](double value) {
    if (group && (value != 0 || step.mayBeZero)) groups.real(group, value);
  };
  const auto point = [&](int count) {
    if (group) groups.point(group, axes, count);
  };
  switch (step.code) {
    case kBit:
      return whole(data.bit());
    case kNoBit:
      return whole(!data.bit());
    case kTwoBits:
      return whole(data.bits(2));
    case kByte:
      return whole(data.byte());
    case kInt16:
      return whole(int16_t(data.int16()));
    case kInt32:
      return whole(int32_t(data.int32()));
    case kShortInt16:
      return whole(data.shortInt16());
    case kShortInt32:
      return whole(data.shortInt32());
    case kInt64:
      return whole(int64_t(data.number(int(data.bits(3)))));
    case kShortReal:
      return real(data.shortReal());
    case kReal:
      return real(data.real());
    case kPlainAngle:
      return real(data.real() / (OdaPI / 180));
    case kAngle:
      return real(data.shortReal() / (OdaPI / 180));
    case kThickness:
      if (const double value = data.thickness()) real(value);
      return;
    case kDirection:
      data.direction(axes);
      if (axes[0] || axes[1] || axes[2] != 1) point(3);
      return;
    case kShortPoint:
      data.shortPoint(axes);
      return point(3);
    case kPoint2:
    case kPoint3:
    case kPointAbove:
      for (int i = 0; i < (step.code == kPoint3 ? 3 : 2); ++i) axes[i] = data.real();
      if (step.code == kPointAbove) axes[2] = run.height;
      return point(step.code == kPoint2 ? 2 : 3);
    case kElevation:
      axes[2] = data.shortReal();
      return point(3);
    case kHeightOfNext:
      run.height = data.shortReal();
      return;
    case kHeightOfLast: {
      const double height = data.shortReal();
      if (groups.items.empty()) return;
      groups.items.back().real[2] = height;
      groups.items.back().length = 3;
      return;
    }
    case kColor:
    case kNewColor:
      return source.color(group, data);
    case kColorValue: {
      constexpr int64_t byNumber = 0xC3, byLayer = 0xC0, byBlock = 0xC1;
      int64_t value = data.shortInt16();
      if (source.since(OdDb::k2004)) {
        value = data.shortInt32();
        data.byte();
      } else {
        value = int32_t((value == 256 ? byLayer : value == 0 ? byBlock : byNumber) << 24 | (value == 256 ? 0 : value));
      }
      return whole(value);
    }
    case kText: {
      const std::string_view text = source.text();
      if (group) groups.text(group, text);
      return;
    }
    case kPlainText:
    case kFixedText: {
      const std::string_view text =
          source.plainText(data, step.code == kFixedText ? size_t(step.number) : data.int16());
      if (group) groups.text(group, text);
      return;
    }
    case kBytes: {
      const size_t size = size_t(std::max<int64_t>(run.values[step.name], 0)) / (step.number ? 8 : 1);
      if (size > data.left() / 8) return data.skip(SIZE_MAX);
      char* const bytes = groups.room(size);
      data.bytes(bytes, size);
      if (group) groups.bytes(group, {bytes, size});
      return;
    }
    case kReference:
    case kHandle: {
      const uint64_t handle = step.code == kHandle ? data.handle().from(source.handle) : source.reference();
      if (group && (handle || step.hasNull)) groups.handle(group, handle);
      return;
    }
    case kNameOfRecord: {
      const std::string_view name = source.records.nameOf(source.reference());
      if (!name.empty()) groups.text(group, name);
      return;
    }
    case kConstant:
      return whole(step.number);
    case kMarker:
    case kLiteral:
      return groups.text(group, step.text);
    default:
      return;
  }
}

void readFields(DwgSource& source, std::string_view fields) {
  thread_local std::map<std::pair<const char*, int>, DwgFields> known;
  known.try_emplace({fields.data(), source.version}, fields, source.version).first->second.read(source);
}

void endDwgObject(DwgSource& source) { source.data.skip(SIZE_MAX); }
