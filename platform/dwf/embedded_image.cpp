/*
 * Turns the images of a plot into premultiplied ARGB pixels. Complete files are recognised by
 * their first bytes and decoded by gdk-pixbuf, while raw rows are unpacked here, through a colour
 * map where the format has indices. plotImage passes format codes above its raw ones on to
 * decodeImageFile. Both return no value if the bytes can't be used.
 */
#include "dwf/embedded_image.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

static constexpr double mostPixels = 5e7;

// Adding 127 rounds to the nearest value: 200 at alpha 128 gives 25727 / 255 = 100. Alpha 255
// leaves a value unchanged.
static uint32_t premultiplied(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha) {
  const auto part = [&](uint32_t value) { return (value * alpha + 127) / 255; };
  return alpha << 24 | part(red) << 16 | part(green) << 8 | part(blue);
}

std::optional<Pixels> decodeImageFile(std::string_view bytes, OdGeVector2d* size) {
  const bool isTiff = bytes.starts_with("II*") || bytes.starts_with("MM");
  const char* const type = isTiff                          ? "tiff"
                           : bytes.starts_with("\x89PNG")  ? "png"
                           : bytes.starts_with("\xFF\xD8") ? "jpeg"
                                                           : nullptr;
  GdkPixbufLoader* const loader = type ? gdk_pixbuf_loader_new_with_type(type, nullptr) : nullptr;
  if (!loader) return std::nullopt;
  // Runs during the write below, once the size is known and before the pixels are decoded. An
  // image of 10000 by 20000 gets the factor 0.5 and is decoded as 5000 by 10000.
  const auto limit = +[](GdkPixbufLoader* loader, int width, int height, OdGeVector2d* size) {
    if (size) *size = {double(width), double(height)};
    const double factor = std::sqrt(mostPixels / std::max(1., double(width) * height));
    if (factor < 1)
      gdk_pixbuf_loader_set_size(loader, std::max(1, int(width * factor)), std::max(1, int(height * factor)));
  };
  g_signal_connect(loader, "size-prepared", G_CALLBACK(limit), size);
  const bool isRead =
      gdk_pixbuf_loader_write(loader, reinterpret_cast<const guchar*>(bytes.data()), bytes.size(), nullptr);
  // Closing finishes the decoding and can fail by itself, so both results count.
  const bool isWhole = gdk_pixbuf_loader_close(loader, nullptr);
  std::optional<Pixels> pixels;
  if (const GdkPixbuf* const image = isRead && isWhole ? gdk_pixbuf_loader_get_pixbuf(loader) : nullptr) {
    pixels.emplace(gdk_pixbuf_get_width(image), gdk_pixbuf_get_height(image));
    const int channels = gdk_pixbuf_get_n_channels(image);
    for (int y = 0; y < pixels->height; ++y) {
      const guchar* from = gdk_pixbuf_read_pixels(image) + size_t(y) * size_t(gdk_pixbuf_get_rowstride(image));
      for (int x = 0; x < pixels->width; ++x, from += channels)
        pixels->at(x, y) = premultiplied(from[0], from[1], from[2], channels == 4 ? from[3] : 255);
    }
  }
  // The image belongs to the loader, which is therefore released only after the copying.
  g_object_unref(loader);
  return pixels;
}

std::optional<Pixels> plotImage(int format, int columns, int rows, std::string_view bytes,
                                const std::vector<uint32_t>& map) {
  enum { kBitonal = 2, kIndexed = 4, kMapped = 5, kRgb = 6, kRgba = 7, kTwoColors = 13 };
  const auto colorOf = [&](size_t index) {
    // An index beyond the map gives a transparent pixel.
    const uint32_t argb = index < map.size() ? map[index] : 0;
    return premultiplied(argb >> 16 & 255, argb >> 8 & 255, argb & 255, argb >> 24);
  };
  const size_t bits = format == kBitonal ? 1 : format == kRgb ? 24 : format == kRgba ? 32 : 8;
  if (format < kIndexed && format != kBitonal) return std::nullopt;
  if (format > kRgba) {
    std::optional<Pixels> pixels = decodeImageFile(bytes);
    // A blue value above 127 selects the second colour of the map, a lower one the first.
    if (pixels && format == kTwoColors && map.size() > 1)
      for (uint32_t& pixel : pixels->argb) pixel = colorOf((pixel & 255) > 127);
    return pixels;
  }
  // Rows fill whole bytes: 10 bitonal columns take (10 + 7) / 8 = 2.
  const size_t rowSize = (size_t(std::max(0, columns)) * bits + 7) / 8;
  if (columns <= 0 || rows <= 0 || rowSize * size_t(rows) > bytes.size()) return std::nullopt;
  Pixels pixels(columns, rows);
  for (int y = 0; y < rows; ++y) {
    const std::string_view row = bytes.substr(size_t(y) * rowSize, rowSize);
    const auto byte = [&](size_t i) { return uint32_t(uint8_t(row[i])); };
    for (int x = 0; x < columns; ++x) {
      const size_t i = size_t(x);
      // The highest bit is the leftmost pixel: column 10 is bit 5 of byte 1.
      pixels.at(x, y) = format == kBitonal ? colorOf(byte(i / 8) >> (7 - i % 8) & 1)
                        : format == kRgb   ? premultiplied(byte(3 * i), byte(3 * i + 1), byte(3 * i + 2), 255)
                        : format == kRgba
                            ? premultiplied(byte(4 * i), byte(4 * i + 1), byte(4 * i + 2), byte(4 * i + 3))
                            : colorOf(byte(i));
    }
  }
  return pixels;
}
