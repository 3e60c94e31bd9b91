// Satellite images and height grids: numbers without any structure, in one or more bands (colours). A text file
// describes them, in one of two usual forms: "NROWS 400" or "lines = 400".
#include <cctype>
#include <cstring>

#include "picturefiles/own_formats.h"

namespace {

class Header {
 public:
  explicit Header(std::string_view text);
  std::string word(const std::string& key) const {
    const auto found = values_.find(key);
    return found == values_.end() ? std::string() : found->second;
  }
  double number(const std::string& key, double otherwise) const {
    const std::string value = word(key);
    char* end = nullptr;
    const double number = std::strtod(value.c_str(), &end);
    return end == value.c_str() ? otherwise : number;
  }

 private:
  std::map<std::string, std::string> values_;
};

Header::Header(std::string_view text) {
  const std::map<std::string, std::string> sameKeys{
      {"samples", "ncols"},           {"lines", "nrows"},       {"bands", "nbands"},
      {"header offset", "skipbytes"}, {"interleave", "layout"}, {"byte order", "byteorder"},
      {"data ignore value", "nodata"}};
  const auto trimmed = [](std::string word) {
    constexpr const char* blanks = " \t\r";
    word.erase(0, std::min(word.find_first_not_of(blanks), word.size()));
    return word.substr(0, word.find_last_not_of(blanks) + 1);
  };
  while (!text.empty()) {
    std::string line(text.substr(0, text.find('\n')));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    for (char& letter : line) letter = char(std::tolower(uint8_t(letter)));
    line = trimmed(line);
    const size_t equals = line.find('='), end = equals == line.npos ? line.find_first_of(" \t") : equals;
    if (end == line.npos) continue;
    std::string key = trimmed(line.substr(0, end));
    if (const auto same = sameKeys.find(key); same != sameKeys.end()) key = same->second;
    values_[key] = trimmed(line.substr(end + 1));
  }
}

struct Layout {
  enum Kind { kUnsigned, kSigned, kFloat };
  Kind kind = kUnsigned;
  int width = 0, height = 0, bands = 1, bits = 8;
  bool isBigEndian = false;
  uint64_t start = 0, pixelStep = 0, rowStep = 0, bandStep = 0;  // bytes; pixelStep is 0 if bytes hold several pixels
  double missing = NAN;                                          // value of pixels without data

  bool read(const Header& header, uint64_t fileSize);
  double valueAt(const std::string& row, size_t x) const;
  size_t rowSize() const { return pixelStep ? size_t(width) * pixelStep : (size_t(width) * size_t(bits) + 7) / 8; }
};

bool Layout::read(const Header& header, uint64_t fileSize) {
  struct Type {
    int code, bits;
    Kind kind;
  };
  constexpr Type types[] = {{1, 8, kUnsigned}, {2, 16, kSigned},    {3, 32, kSigned},   {4, 32, kFloat},
                            {5, 64, kFloat},   {12, 16, kUnsigned}, {13, 32, kUnsigned}};
  const std::string type = header.word("pixeltype"), order = header.word("byteorder");
  kind = type.starts_with("float") ? kFloat : type.starts_with("signed") ? kSigned : kUnsigned;
  const double across = header.number("ncols", 0), down = header.number("nrows", 0), most = 1e6;
  const double count = header.number("nbands", 1), depth = header.number("nbits", kind == kFloat ? 32 : 8);
  if (!(across >= 1 && across <= most && down >= 1 && down <= most && count >= 1 && count <= most)) return false;
  if (depth != 1 && depth != 4 && depth != 8 && depth != 16 && depth != 32) return false;
  width = int(across);
  height = int(down);
  bands = int(count);
  bits = int(depth);
  missing = header.number("nodata", NAN);
  if (kind == kUnsigned && bits > 8 && missing < 0) kind = kSigned;  // height grids often leave out the type
  if (const double code = header.number("data type", 0); code != 0) {
    const auto known = std::ranges::find_if(types, [&](const Type& one) { return one.code == code; });
    if (known == std::end(types)) return false;
    bits = known->bits;
    kind = known->kind;
  }
  if (kind == kFloat && bits < 32) return false;
  isBigEndian = order == "m" || order == "1";

  const std::string interleaving = header.word("layout");
  const uint64_t one = uint64_t(bits / 8), bandRow = (uint64_t(width) * uint64_t(bits) + 7) / 8;
  const auto bytes = [&](const char* key, uint64_t otherwise) {
    return uint64_t(std::clamp(header.number(key, double(otherwise)), 0.0, double(fileSize)));
  };
  start = bytes("skipbytes", 0);
  if (interleaving == "bip") {
    pixelStep = one * uint64_t(bands);
    rowStep = bytes("totalrowbytes", bandRow * uint64_t(bands));
    bandStep = one;
    if (!one) return false;
  } else if (interleaving == "bsq") {
    pixelStep = one;
    rowStep = bytes("bandrowbytes", bandRow);
    bandStep = rowStep * uint64_t(height) + bytes("bandgapbytes", 0);
  } else {
    pixelStep = one;
    bandStep = bytes("bandrowbytes", bandRow);
    rowStep = bytes("totalrowbytes", bandStep * uint64_t(bands));
  }
  const double end = double(start) + double(rowStep) * (height - 1) + double(bandStep) * (bands - 1) + double(bandRow);
  return rowStep >= rowSize() && end <= double(fileSize);
}

double Layout::valueAt(const std::string& row, size_t x) const {
  if (bits < 8) {
    const size_t bit = x * size_t(bits);
    return uint8_t(row[bit / 8]) >> (8 - size_t(bits) - bit % 8) & ((1 << bits) - 1);
  }
  uint64_t value = 0;
  const size_t size = size_t(bits / 8), at = x * pixelStep;
  for (size_t i = 0; i < size; ++i) value = value << 8 | uint8_t(row[at + (isBigEndian ? i : size - 1 - i)]);
  if (kind == kFloat && size == 4) return std::bit_cast<float>(uint32_t(value));
  if (kind == kFloat) return std::bit_cast<double>(value);
  if (kind == kSigned) return double(int64_t(value << (64 - bits)) >> (64 - bits));
  return double(value);
}

// The values that become black and white. Few pixels may be far from all others, so the range doesn't have to include
// them.
struct Range {
  double low = 0, high = 0;
};
template <class Row>
Range rangeOf(const Layout& layout, int band, Row rowOf) {
  if (layout.bits <= 8 && layout.kind == Layout::kUnsigned) return {0, double((1 << layout.bits) - 1)};
  constexpr int mostRows = 500;
  constexpr double spread = 3;  // standard deviations
  double count = 0, sum = 0, squares = 0, low = INFINITY, high = -INFINITY;
  for (int y = 0; y < layout.height; y += 1 + layout.height / mostRows) {
    const std::string& row = rowOf(band, y);
    for (size_t x = 0; x < size_t(layout.width); ++x) {
      const double value = layout.valueAt(row, x);
      if (!std::isfinite(value) || value == layout.missing) continue;
      ++count;
      sum += value;
      squares += value * value;
      low = std::min(low, value);
      high = std::max(high, value);
    }
  }
  if (!count) return {};
  const double mean = sum / count, deviation = std::sqrt(std::max(0.0, squares / count - mean * mean));
  if (!std::isfinite(deviation)) return {low, high};
  return {std::max(low, mean - spread * deviation), std::min(high, mean + spread * deviation)};
}

}  // namespace

bool readBands(const PictureFile& from, std::string_view header, int& width, int& height, ImageInfo& info,
               Pixels* pixels) {
  Layout layout;
  if (!layout.read(Header(header), from.size())) return false;
  width = layout.width;
  height = layout.height;
  const size_t shown = layout.bands >= 3 ? 3 : 1;
  info = {L"bands", layout.bits * int(shown), 0, 0};
  if (!pixels) return true;

  std::string bytes;
  const auto rowOf = [&](int band, int y) -> const std::string& {
    from.read(layout.start + uint64_t(band) * layout.bandStep + uint64_t(y) * layout.rowStep, layout.rowSize(), bytes);
    bytes.resize(layout.rowSize());
    return bytes;
  };
  std::array<Range, 3> ranges;
  for (size_t band = 0; band < shown; ++band) ranges[band] = rangeOf(layout, int(band), rowOf);
  PictureRows rows(width, height);
  std::vector<uint8_t> rgba(size_t(width) * 4);
  for (int y = 0; y < height; ++y) {
    for (size_t x = 0; x < size_t(width); ++x) rgba[4 * x + 3] = 0;
    for (size_t band = 0; band < shown; ++band) {
      const std::string& row = rowOf(int(band), y);
      const auto [low, high] = ranges[band];
      for (size_t x = 0; x < size_t(width); ++x) {
        const double value = layout.valueAt(row, x);
        const double part = high > low ? (value - low) / (high - low) : 0.5;
        rgba[4 * x + band] = std::isfinite(part) ? uint8_t(std::lround(std::clamp(part, 0.0, 1.0) * 255)) : 0;
        if (std::isfinite(value) && value != layout.missing) rgba[4 * x + 3] = 255;
      }
    }
    for (size_t x = 0; shown == 1 && x < size_t(width); ++x) rgba[4 * x + 1] = rgba[4 * x + 2] = rgba[4 * x];
    rows.add(rgba.data());
  }
  *pixels = rows.take();
  return true;
}
