/*
 * Converts a packed bitmap of 24 bits per pixel to PNG and back, with zlib for the compression.
 * Both directions build the rows anew: the PNG holds them from top to bottom as red, green, blue,
 * the bitmap from bottom to top as blue, green, red and padded. The reader relies on the fixed
 * order of chunks that the writer produces, so a change to one needs the same in the other.
 */
#include "database/files/thumbnail_png.h"

#include <zlib.h>

#include <cstring>
#include <string>

// The highest byte comes first, as PNG demands: 258 becomes 0, 0, 1, 2.
static void appendNumber(std::string& out, uint32_t value) {
  for (int shift = 24; shift >= 0; shift -= 8) out += char(value >> shift);
}

static void appendChunk(std::string& out, std::string type, const std::string& data) {
  appendNumber(out, uint32_t(data.size()));
  type += data;
  out += type;
  // The checksum covers the type and the data, but not the length.
  appendNumber(out, uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(type.data()), type.size())));
}

constexpr std::string_view pngMark("\x89PNG\r\n\x1A\n", 8),
    looks("\x08\x02\0\0\0", 5);  // 8 bits for each of three colours
constexpr int32_t largest = 10000;

// Rows of a bitmap fill whole groups of four bytes: a width of 5 needs 15 bytes and takes 16.
static size_t rowSizeOf(int32_t width) { return (size_t(width) * 3 + 3) & ~size_t(3); }

std::vector<uint8_t> pngFromPacked(const std::vector<uint8_t>& bitmap) {
  constexpr size_t headSize = 40;
  if (bitmap.size() < headSize) return {};
  int32_t width, height;
  uint16_t bits;
  std::memcpy(&width, &bitmap[4], sizeof width);
  std::memcpy(&height, &bitmap[8], sizeof height);
  std::memcpy(&bits, &bitmap[14], sizeof bits);
  // The limits also keep the products below small: at most 30000 * 10000 bytes, which fits in 32
  // bits.
  if (bits != 24 || width < 1 || height < 1 || width > largest || height > largest) return {};
  const size_t rowSize = rowSizeOf(width);
  if (bitmap.size() < headSize + rowSize * size_t(height)) return {};

  std::string rows;  // from top to bottom, each after the number of its filter
  for (size_t y = size_t(height); y-- > 0;) {
    rows += '\0';
    const uint8_t* row = &bitmap[headSize + rowSize * y];
    for (int32_t x = 0; x < width; ++x, row += 3) rows.append({char(row[2]), char(row[1]), char(row[0])});
  }
  std::string packed(compressBound(uLong(rows.size())), '\0');
  uLongf size = uLongf(packed.size());
  const auto* from = reinterpret_cast<const Bytef*>(rows.data());
  if (compress(reinterpret_cast<Bytef*>(packed.data()), &size, from, uLong(rows.size())) != Z_OK) return {};
  packed.resize(size);

  std::string head;
  appendNumber(head, uint32_t(width));
  appendNumber(head, uint32_t(height));
  head += looks;
  std::string png(pngMark);
  appendChunk(png, "IHDR", head);
  appendChunk(png, "IDAT", packed);
  appendChunk(png, "IEND", {});
  return {png.begin(), png.end()};
}

std::vector<uint8_t> packedFromPng(std::vector<uint8_t> picture) {
  const std::string_view png(reinterpret_cast<const char*>(picture.data()), picture.size());
  if (!png.starts_with(pngMark)) return picture;
  // The mark takes 8 bytes, length and name of the first chunk 8 more, so the width is at 16. The
  // 13 bytes of its data end at 29, its checksum at 33, length and name of the second chunk at 41.
  constexpr size_t widthAt = 16, looksAt = 24, dataAt = 41;  // behind the first chunk, and the name of the second
  const auto number = [&](size_t at) {
    int32_t value = 0;
    for (size_t i = 0; i < 4; ++i) value = int32_t(uint32_t(value) << 8 | picture[at + i]);
    return value;
  };
  if (png.size() < dataAt || png.substr(looksAt, looks.size()) != looks || png.substr(dataAt - 4, 4) != "IDAT")
    return {};
  const int32_t width = number(widthAt), height = number(widthAt + 4);
  if (width < 1 || height < 1 || width > largest || height > largest) return {};
  const size_t line = size_t(width) * 3 + 1, rowSize = rowSizeOf(width);
  std::string rows(line * size_t(height), '\0');
  uLongf size = uLongf(rows.size());
  const auto* packed = reinterpret_cast<const Bytef*>(picture.data() + dataAt);
  if (uncompress(reinterpret_cast<Bytef*>(rows.data()), &size, packed, uLong(picture.size() - dataAt)) != Z_OK)
    return {};

  // The fourth number holds two of 16 bits: 1 for the planes and 24 for the bits per pixel, which
  // pngFromPacked reads at byte 14.
  const uint32_t head[] = {
      40, uint32_t(width), uint32_t(height), 24 << 16 | 1, 0, uint32_t(rowSize * size_t(height)), 0, 0, 0, 0};
  std::vector<uint8_t> bitmap(sizeof head + head[5]);
  std::memcpy(bitmap.data(), head, sizeof head);
  for (size_t y = 0; y < size_t(height); ++y) {
    const char* from = &rows[line * y];
    if (*from++) return {};  // the row is filtered
    uint8_t* to = &bitmap[sizeof head + rowSize * (size_t(height) - 1 - y)];
    for (int32_t x = 0; x < width; ++x, from += 3) {
      for (int i = 0; i < 3; ++i) *to++ = uint8_t(from[2 - i]);
    }
  }
  return bitmap;
}
