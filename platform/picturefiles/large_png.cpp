#include <png.h>

#include "picturefiles/own_formats.h"

static int bigNumber(std::string_view file, size_t at) {
  uint32_t value = 0;
  for (size_t i = 0; i < 4; ++i) value = value << 8 | uint8_t(file[at + i]);
  return int(value);
}

bool isLargePng(std::string_view file, int& width, int& height) {
  constexpr size_t header = 29, interlacing = 28;
  if (!file.starts_with("\x89PNG") || file.size() < header || file[interlacing]) return false;
  width = bigNumber(file, 16);
  height = bigNumber(file, 20);
  return width > 0 && height > 0 && double(width) * height > mostPixels;
}

static void readBytes(png_structp png, png_bytep to, size_t count) {
  auto& rest = *static_cast<std::string_view*>(png_get_io_ptr(png));
  if (count > rest.size()) png_error(png, "The file ends too early");
  std::memcpy(to, rest.data(), count);
  rest.remove_prefix(count);
}

// libpng reports errors with longjmp, so no local object here may need a destructor.
static bool readRows(png_structp png, png_infop info, std::vector<uint8_t>& row, std::optional<PictureRows>& rows) {
  if (setjmp(png_jmpbuf(png))) return rows.has_value();  // show what could be read of a damaged file
  png_read_info(png, info);
  png_set_expand(png);
  png_set_scale_16(png);
  png_set_gray_to_rgb(png);
  png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
  png_read_update_info(png, info);
  const int width = int(png_get_image_width(png, info)), height = int(png_get_image_height(png, info));
  row.resize(png_get_rowbytes(png, info));
  rows.emplace(width, height);
  for (int y = 0; y < height; ++y) {
    png_read_row(png, row.data(), nullptr);
    rows->add(row.data());
  }
  return true;
}

bool loadLargePng(std::string_view file, Pixels& pixels) {
  const auto ignore = [](png_structp, png_const_charp) {};
  png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, ignore);
  png_infop info = png ? png_create_info_struct(png) : nullptr;
  std::vector<uint8_t> row;
  std::optional<PictureRows> rows;
  if (info) {
    png_set_read_fn(png, &file, readBytes);
    if (readRows(png, info, row, rows)) pixels = rows->take();
  }
  png_destroy_read_struct(&png, &info, nullptr);
  return rows.has_value();
}
