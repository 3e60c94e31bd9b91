#include "exchange/thumbnail.h"

#include "core/variables.h"
#include "database/database.h"
#include "entities/picture.h"

// Without a file header; rows from below, each a multiple of four bytes.
static std::vector<uint8_t> packedBitmap(const Pixels& picture) {
  const size_t row = (size_t(picture.width) * 3 + 3) / 4 * 4, headerSize = 40;
  std::vector<uint8_t> bytes(headerSize + row * size_t(picture.height));
  const auto put = [&](size_t at, uint32_t value, int count) {
    for (int i = 0; i < count; ++i) bytes[at + size_t(i)] = uint8_t(value >> 8 * i);
  };
  put(0, headerSize, 4), put(4, uint32_t(picture.width), 4), put(8, uint32_t(picture.height), 4);
  put(12, 1, 2), put(14, 24, 2), put(20, uint32_t(bytes.size() - headerSize), 4);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      put(headerSize + row * size_t(picture.height - 1 - y) + size_t(x) * 3, picture.at(x, y), 3);
    }
  }
  return bytes;
}

void setThumbnailFromView(OdDbDatabase& drawing) {
  constexpr double longest = 256;
  OdGePoint2d screen(longest, 188);
  lmutads::getVar(L"SCREENSIZE", screen);
  const double scale = longest / std::max({screen.x, screen.y, 1.0});
  const int width = std::max(int(screen.x * scale), 64), height = std::max(int(screen.y * scale), 64);
  const OdDbObjectId space = drawing.getModelSpaceId();
  drawing.setThumbnailBitmap(packedBitmap(drawPicture(viewOfAll(space, width, height), space, width, height)));
}
