#include "database/files/thumbnail_png.h"

#include <zlib.h>

#include <cstring>
#include <string>

static void appendNumber(std::string& out, uint32_t value) {
  for (int shift = 24; shift >= 0; shift -= 8) out += char(value >> shift);
}

static void appendChunk(std::string& out, std::string type, const std::string& data) {
  appendNumber(out, uint32_t(data.size()));
  type += data;
  out += type;
  appendNumber(out, uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(type.data()), type.size())));
}

std::vector<uint8_t> pngFromPacked(const std::vector<uint8_t>& bitmap) {
  constexpr size_t headSize = 40;
  if (bitmap.size() < headSize) return {};
  int32_t width, height;
  uint16_t bits;
  std::memcpy(&width, &bitmap[4], sizeof width);
  std::memcpy(&height, &bitmap[8], sizeof height);
  std::memcpy(&bits, &bitmap[14], sizeof bits);
  constexpr int32_t largest = 10000;
  if (bits != 24 || width < 1 || height < 1 || width > largest || height > largest) return {};
  const size_t rowSize = (size_t(width) * 3 + 3) & ~size_t(3);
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
  head.append("\x08\x02\0\0\0", 5);  // 8 bits for each of three colours
  std::string png("\x89PNG\r\n\x1A\n");
  appendChunk(png, "IHDR", head);
  appendChunk(png, "IDAT", packed);
  appendChunk(png, "IEND", {});
  return {png.begin(), png.end()};
}
