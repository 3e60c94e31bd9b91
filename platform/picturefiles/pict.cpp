// PICT files: recorded drawing instructions. Shown are the pixel images that they contain, which is all there is in
// scans and photos.
#include <climits>

#include "picturefiles/own_formats.h"

namespace {

constexpr size_t headerSize = 512;

// Reads big-endian numbers; 0 beyond the end.
struct Reader {
  std::string_view rest;

  std::string_view take(size_t size) { return takeFront(rest, size); }
  uint32_t number(size_t size) {
    uint32_t value = 0;
    for (const char byte : take(size)) value = value << 8 | uint8_t(byte);
    return value;
  }
  int signedWord() { return int16_t(number(2)); }
};

struct Box {
  int top = 0, left = 0, bottom = 0, right = 0;
  int width() const { return right - left; }
  int height() const { return bottom - top; }
  bool isEmpty() const { return width() <= 0 || height() <= 0; }
};
Box readBox(Reader& from) {
  Box box;
  for (int* side : {&box.top, &box.left, &box.bottom, &box.right}) *side = from.signedWord();
  return box;
}

struct Image {
  Box bounds, shown, target;  // `shown` is a part of `bounds`; it is scaled to `target`
  size_t rowBytes = 0;
  int packing = 0, bits = 1, components = 1;
  std::array<uint32_t, 256> colors{0xFFFFFFFF, 0xFF000000};
  std::vector<uint32_t> pixels;
};

// Repeats or copies units of one or two bytes.
void unpack(Reader packed, size_t unit, std::string& row) {
  size_t at = 0;
  while (at < row.size() && !packed.rest.empty()) {
    const int count = int8_t(packed.number(1));
    if (count == -128) continue;
    const std::string_view bytes = packed.take(count < 0 ? unit : size_t(count + 1) * unit);
    for (int repeat = count < 0 ? 1 - count : 1; repeat > 0; --repeat) {
      const size_t size = std::min(bytes.size(), row.size() - at);
      std::copy_n(bytes.begin(), size, row.begin() + long(at));
      at += size;
    }
  }
}

void readColorTable(Reader& from, Image& image) {
  constexpr int inOrder = 0x8000;
  from.take(4);
  const int flags = int(from.number(2)), last = int(from.number(2));
  for (int i = 0; i <= last && !from.rest.empty(); ++i) {
    const uint32_t value = from.number(2);
    uint32_t color = 0xFF;
    for (int part = 0; part < 3; ++part) color = color << 8 | from.number(2) >> 8;
    image.colors[(flags & inOrder ? uint32_t(i) : value) & 255] = color;
  }
}

void readRows(Reader& from, bool isPacked, Image& image) {
  enum { kPlain = 1, kWithoutAlpha = 2, kPlanes = 4 };
  constexpr size_t shortestPacked = 8, longestWithByte = 250;
  const size_t width = size_t(image.bounds.width());
  const bool isDirect = image.bits > 8, hasPlanes = image.packing == kPlanes || (image.bits == 32 && !image.packing);
  isPacked = isPacked && image.rowBytes >= shortestPacked && image.packing != kPlain && image.packing != kWithoutAlpha;
  const size_t pixelBytes = image.packing == kWithoutAlpha ? 3 : 4;
  const size_t stored = image.packing == kWithoutAlpha ? width * 3
                        : isPacked && image.bits == 32 ? width * size_t(image.components)
                                                       : image.rowBytes;
  std::string row(stored, '\0');
  image.pixels.resize(width * size_t(image.bounds.height()));
  for (uint32_t* pixel = image.pixels.data(); pixel != image.pixels.data() + image.pixels.size();) {
    if (from.rest.empty()) break;  // show what there is of a damaged file
    if (isPacked)
      unpack({from.take(from.number(image.rowBytes > longestWithByte ? 2 : 1))}, image.bits == 16 ? 2 : 1, row);
    else
      row = from.take(stored);
    row.resize(stored);
    const auto byte = [&](size_t i) { return i < row.size() ? uint32_t(uint8_t(row[i])) : 0u; };
    for (size_t x = 0; x < width; ++x) {
      if (!isDirect) {
        const size_t bit = x * size_t(image.bits);
        *pixel++ = image.colors[byte(bit / 8) >> (8 - size_t(image.bits) - bit % 8) & ((1u << image.bits) - 1)];
      } else if (image.bits == 16) {
        const uint32_t value = byte(2 * x) << 8 | byte(2 * x + 1);
        const auto part = [&](int shift) { return (value >> shift & 31) * 255 / 31; };
        *pixel++ = 0xFF000000 | part(10) << 16 | part(5) << 8 | part(0);
      } else {
        const size_t first =
            isPacked && hasPlanes ? size_t(image.components - 3) * width + x : x * pixelBytes + pixelBytes - 3;
        const size_t step = isPacked && hasPlanes ? width : 1;
        *pixel++ = 0xFF000000 | byte(first) << 16 | byte(first + step) << 8 | byte(first + 2 * step);
      }
    }
  }
}

// Reads the header of a bit map or pixel map; false if it is of no use.
bool readMap(Reader& from, bool isDirect, Image& image) {
  constexpr size_t hasColors = 0x8000, usedBits = 0x3FFF;
  if (isDirect) from.take(4);
  const size_t rowBytes = from.number(2);
  image.rowBytes = rowBytes & usedBits;
  image.bounds = readBox(from);
  if (isDirect || rowBytes & hasColors) {
    from.take(2);
    image.packing = int(from.number(2));
    from.take(14);
    image.bits = int(from.number(2));
    image.components = int(from.number(2));
    from.take(14);
    if (!isDirect) {
      image.packing = 0;
      readColorTable(from, image);
    }
  }
  const bool isKnown = isDirect
                           ? image.bits == 16 || (image.bits == 32 && (image.components == 3 || image.components == 4))
                           : image.bits == 1 || image.bits == 2 || image.bits == 4 || image.bits == 8;
  constexpr double harmless = 4e6, densest = 64;
  return isKnown && !image.bounds.isEmpty() &&
         image.bounds.width() * double(image.bits) <= 8.0 * double(image.rowBytes) &&
         double(image.bounds.width()) * image.bounds.height() <= harmless + densest * double(from.rest.size());
}

class Picture {
 public:
  explicit Picture(std::string_view file) : from_{file.substr(headerSize)} {}
  // Returns false if the file contains no image. With isDrawn == false, stops at the first one.
  bool read(bool isDrawn);

  int width = 0, height = 0;
  double resolution = 72;  // pixels per inch
  Pixels pixels;

 private:
  bool readImage(int code, bool isDrawn);
  void skip(int code);
  void draw(const Image& image);

  Reader from_;
  Box frame_;
};

bool Picture::read(bool isDrawn) {
  enum { kHeader = 0x0C00, kBits = 0x90, kBitsInRegion, kPacked = 0x98, kPackedInRegion, kDirect, kDirectInRegion };
  enum { kCompressed = 0x8200, kEnd = 0xFF };
  from_.take(2);
  frame_ = readBox(from_);
  const bool hasWords = from_.rest.starts_with(std::string_view("\0", 1));  // older files have codes of one byte
  const size_t all = from_.rest.size();
  from_.take(hasWords ? 4 : 2);
  while (!from_.rest.empty()) {
    if (hasWords && (all - from_.rest.size()) % 2) from_.take(1);
    const int code = int(from_.number(hasWords ? 2 : 1));
    if (code == kEnd) break;
    if (code == kHeader) {
      Reader header{from_.take(24)};
      const int version = header.signedWord();
      header.take(2);
      if (version != -2) continue;
      const uint32_t dots = header.number(4) >> 16;
      header.take(4);
      const Box box = readBox(header);  // the frame in the coordinates of the instructions
      if (!dots || box.isEmpty()) continue;
      frame_ = box;
      resolution = dots;
    } else if (code == kBits || code == kBitsInRegion || (code >= kPacked && code <= kDirectInRegion)) {
      if (!readImage(code, isDrawn)) return false;
      if (!isDrawn) return true;
    } else if (code == kCompressed) {
      const std::string_view content = from_.take(from_.number(4));
      const size_t start = content.find("\xFF\xD8\xFF");
      ImageInfo info;
      if (start == content.npos || !loadPicture(std::string(content.substr(start)), pixels, info)) return false;
      width = pixels.width;
      height = pixels.height;
      if (frame_.isEmpty()) return false;
      resolution *= double(width) / frame_.width();
      constexpr double rounding = 0.05;  // otherwise it is only a strip of the picture
      return std::abs(double(height) / width * frame_.width() / frame_.height() - 1) < rounding;
    } else {
      skip(code);
    }
  }
  return !pixels.isEmpty();
}

bool Picture::readImage(int code, bool isDrawn) {
  const bool isDirect = code >= 0x9A, isInRegion = code % 2;
  Image image;
  if (!readMap(from_, isDirect, image)) return false;
  image.shown = readBox(from_);
  image.target = readBox(from_);
  from_.take(2);
  if (isInRegion) from_.take(std::max(2u, from_.number(2)) - 2);
  if (image.shown.isEmpty() || image.target.isEmpty() || frame_.isEmpty()) return false;
  if (!width) {  // the first image determines the resolution
    const double scale = std::max(1.0, double(image.shown.width()) / image.target.width());
    constexpr double harmless = 4e6, densest = 1100;  // pixels; pixels per byte of the file
    if (frame_.width() * scale * frame_.height() * scale > harmless + densest * double(from_.rest.size())) return false;
    width = int(std::lround(frame_.width() * scale));
    height = int(std::lround(frame_.height() * scale));
    resolution *= scale;
  }
  if (!isDrawn) return true;
  if (pixels.isEmpty()) {
    const double part = std::min(1.0, std::sqrt(mostPixels / (double(width) * height)));
    pixels = Pixels(std::max(1, int(width * part)), std::max(1, int(height * part)), 0xFFFFFFFF);
  }
  readRows(from_, code >= 0x98, image);
  draw(image);
  return true;
}

void Picture::draw(const Image& image) {
  const double across = double(pixels.width) / frame_.width(), down = double(pixels.height) / frame_.height();
  const Box &target = image.target, &shown = image.shown, &bounds = image.bounds;
  const auto limited = [](double value, int most) { return int(std::clamp(std::round(value), 0.0, double(most))); };
  const int left = limited((target.left - frame_.left) * across, pixels.width);
  const int right = limited((target.right - frame_.left) * across, pixels.width);
  const int bottom = limited((target.bottom - frame_.top) * down, pixels.height);
  for (int y = limited((target.top - frame_.top) * down, pixels.height); y < bottom; ++y) {
    const double v = ((y + 0.5) / down + frame_.top - target.top) / target.height();
    const int row = int(std::floor(shown.top + v * shown.height())) - bounds.top;
    if (row < 0 || row >= bounds.height()) continue;
    for (int x = left; x < right; ++x) {
      const double u = ((x + 0.5) / across + frame_.left - target.left) / target.width();
      const int column = int(std::floor(shown.left + u * shown.width())) - bounds.left;
      if (column < 0 || column >= bounds.width()) continue;
      pixels.at(x, y) = image.pixels[size_t(row) * size_t(bounds.width()) + size_t(column)];
    }
  }
}

// Skips the data of an instruction that draws no image.
void Picture::skip(int code) {
  // For the codes from 0: number of bytes, or kSized: a region or polygon, which begins with its own size.
  enum { kSized = -1, kWithLength = -2, kPattern = -3 };
  constexpr int first[] = {0,        kSized,   8,        2, 1, 2, 4, 4, 2, 8, 8, 4, 4, 2, 4, 4, 8, 1,
                           kPattern, kPattern, kPattern, 2, 2, 0, 0, 0, 6, 6, 0, 6, 0, 6, 8, 4, 6, 2};
  const auto skipText = [&](size_t before) {
    from_.take(before);
    from_.take(from_.number(1));
  };
  if (code < int(std::size(first))) {
    const int size = first[code];
    if (size >= 0) return void(from_.take(size_t(size)));
    if (size == kSized) return void(from_.take(std::max(2u, from_.number(2)) - 2));
    const uint32_t kind = from_.number(2);
    from_.take(8);
    if (kind == 2) return void(from_.take(6));
    Image pattern;
    if (kind != 1) return;
    if (readMap(from_, false, pattern)) return readRows(from_, true, pattern);
    from_.rest = {};
  } else if (code >= 0x28 && code <= 0x2B) {
    constexpr size_t before[] = {4, 1, 1, 2};
    skipText(before[code - 0x28]);
  } else if (code < 0x30 || (code >= 0x92 && code < 0xA0) || (code > 0xA1 && code < 0xB0)) {
    from_.take(from_.number(2));
  } else if (code < 0x70) {  // rectangles, ovals and arcs; every second group of eight repeats the last shape
    const bool isArc = code >= 0x60, isSame = code & 8;
    from_.take(isSame ? (isArc ? 4 : 0) : isArc ? 12 : 8);
  } else if (code < 0x90) {
    if (!(code & 8)) from_.take(std::max(2u, from_.number(2)) - 2);
  } else if (code == 0xA0) {
    from_.take(2);
  } else if (code == 0xA1) {
    from_.take(2);
    from_.take(from_.number(2));
  } else if (code >= 0xD0 && code < 0x100) {
    from_.take(from_.number(4));
  } else if (code >= 0x100 && code < 0x8000) {
    from_.take(size_t(code >> 8) * 2);
  } else if (code >= 0x8100) {
    from_.take(from_.number(4));
  }
}

bool isPict(std::string_view file) {
  if (file.size() < headerSize + 14) return false;
  Reader from{file.substr(headerSize + 2)};
  const bool hasFrame = !readBox(from).isEmpty();
  return hasFrame &&
         (from.rest.starts_with(std::string_view("\0\x11\x02\xFF", 4)) || from.rest.starts_with("\x11\x01"));
}

bool readPict(std::string_view file, int& width, int& height, ImageInfo& info, Pixels* pixels) {
  Picture picture(file);
  if (!picture.read(pixels != nullptr)) return false;
  width = picture.width;
  height = picture.height;
  info = {L"pict", 24, picture.resolution, picture.resolution};
  if (pixels) *pixels = std::move(picture.pixels);
  return true;
}

}  // namespace

const OwnFormat pictFormat{isPict, readPict};
