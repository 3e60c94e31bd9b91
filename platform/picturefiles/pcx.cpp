#include "picturefiles/own_formats.h"

namespace {

struct Header {
  int bits, width, height, xResolution, yResolution, planes, rowBytes;
};

constexpr size_t headerSize = 128, paletteSize = 768;

int byteAt(std::string_view file, size_t at) { return uint8_t(file[at]); }
int wordAt(std::string_view file, size_t at) { return byteAt(file, at) | byteAt(file, at + 1) << 8; }

bool isPcx(std::string_view file) {
  return file.size() > headerSize && file[0] == 10 && byteAt(file, 1) <= 5 && file[2] == 1;
}

bool readHeader(std::string_view file, Header& header) {
  if (!isPcx(file)) return false;
  header = {byteAt(file, 3),
            wordAt(file, 8) - wordAt(file, 4) + 1,
            wordAt(file, 10) - wordAt(file, 6) + 1,
            wordAt(file, 12),
            wordAt(file, 14),
            byteAt(file, 65),
            wordAt(file, 66)};
  const auto& [bits, width, height, x, y, planes, rowBytes] = header;
  const bool isKnown =
      (bits == 8 && (planes == 1 || planes == 3 || planes == 4)) || (bits <= 4 && planes >= 1 && bits * planes <= 4);
  constexpr double longestRun = 63;
  return isKnown && width > 0 && height > 0 && rowBytes * 8 >= width * bits &&
         double(rowBytes) * planes * height <= longestRun * double(file.size());
}

// Run-length decoder: a byte with both upper bits set contains the repeat count of the next byte.
class Runs {
 public:
  explicit Runs(std::string_view packed) : packed_(packed) {}
  uint8_t next() {
    while (!left_) {
      left_ = 1;
      value_ = take();
      if (value_ >= 0xC0) {
        left_ = value_ & 0x3F;
        value_ = take();
      }
    }
    --left_;
    return value_;
  }

 private:
  uint8_t take() { return at_ < packed_.size() ? uint8_t(packed_[at_++]) : 0; }

  std::string_view packed_;
  size_t at_ = 0;
  int left_ = 0;
  uint8_t value_ = 0;
};

std::string_view paletteOf(std::string_view file, const Header& header) {
  if (header.bits * header.planes == 1) return {"\0\0\0\xFF\xFF\xFF", 6};
  const size_t mark = file.size() - paletteSize - 1;
  const bool isAtEnd = header.bits == 8 && file.size() > headerSize + paletteSize && file[mark] == 12;
  return isAtEnd ? file.substr(mark + 1) : file.substr(16, 48);
}

bool readPcx(std::string_view file, int& width, int& height, ImageInfo& info, Pixels* pixels) {
  Header header;
  if (!readHeader(file, header)) return false;
  width = header.width;
  height = header.height;
  info.format = L"pcx";
  info.depth = header.bits * header.planes;
  info.xResolution = header.xResolution;
  info.yResolution = header.yResolution;
  if (!pixels) return true;

  const std::string_view palette = paletteOf(file, header);
  const bool isTrueColor = header.bits == 8 && header.planes >= 3;
  Runs runs(file.substr(headerSize));
  PictureRows rows(width, height);
  std::vector<uint8_t> packed(size_t(header.rowBytes) * size_t(header.planes)), row(size_t(width) * 4, 255);
  for (int y = 0; y < height; ++y) {
    for (uint8_t& byte : packed) byte = runs.next();
    for (int x = 0; x < width; ++x) {
      uint8_t* rgb = &row[size_t(x) * 4];
      size_t index = 0;
      for (int plane = 0; plane < header.planes; ++plane) {
        const int bit = x * header.bits, byte = packed[size_t(plane * header.rowBytes + bit / 8)];
        const int value = byte >> (8 - header.bits - bit % 8) & ((1 << header.bits) - 1);
        if (isTrueColor && plane < 3) rgb[plane] = uint8_t(value);
        index |= size_t(value) << (plane * header.bits);
      }
      for (size_t i = 0; !isTrueColor && i < 3; ++i) {
        rgb[i] = index * 3 + i < palette.size() ? uint8_t(palette[index * 3 + i]) : 0;
      }
    }
    rows.add(row.data());
  }
  *pixels = rows.take();
  return true;
}

}  // namespace

const OwnFormat pcxFormat{isPcx, readPcx};
