// Scans of large sheets. GdkPixbuf holds all pixels in 4 bytes each, and fails if these need more than 2 GB, as an A0
// sheet at 600 pixels per inch does.
#include <tiffio.h>

#include "picturefiles/own_formats.h"

namespace {

struct Source {
  std::string_view file;
  uint64_t at = 0;

  static Source& of(thandle_t handle) { return *static_cast<Source*>(handle); }
  static tmsize_t read(thandle_t handle, void* to, tmsize_t most) {
    Source& source = of(handle);
    std::string_view bytes = source.file.substr(std::min<uint64_t>(source.at, source.file.size()), size_t(most));
    source.at += bytes.copy(static_cast<char*>(to), bytes.size());
    return tmsize_t(bytes.size());
  }
  static tmsize_t write(thandle_t, void*, tmsize_t) { return 0; }
  static toff_t seek(thandle_t handle, toff_t offset, int from) {
    Source& source = of(handle);
    return source.at = offset + (from == SEEK_CUR ? source.at : from == SEEK_END ? source.file.size() : 0);
  }
  static int close(thandle_t) { return 0; }
  static toff_t size(thandle_t handle) { return of(handle).file.size(); }
};

class Scan {
 public:
  explicit Scan(std::string_view file) : source_{file} {
    TIFFSetErrorHandler(nullptr);
    TIFFSetWarningHandler(nullptr);
    constexpr char readUnmapped[] = "rm";
    tiff_.reset(TIFFClientOpen("", readUnmapped, &source_, Source::read, Source::write, Source::seek, Source::close,
                               Source::size, nullptr, nullptr));
    if (!tiff_) return;
    uint32_t across = 0, up = 0;
    TIFFGetField(tiff_.get(), TIFFTAG_IMAGEWIDTH, &across);
    TIFFGetField(tiff_.get(), TIFFTAG_IMAGELENGTH, &up);
    width = int(across);
    height = int(up);
    bits_ = number(TIFFTAG_BITSPERSAMPLE);
    samples_ = number(TIFFTAG_SAMPLESPERPIXEL);
  }

  // Other kinds are left to GdkPixbuf.
  bool hasPlainRows() const {
    if (!tiff_ || width <= 0 || height <= 0 || TIFFIsTiled(tiff_.get())) return false;
    if (number(TIFFTAG_ORIENTATION) != ORIENTATION_TOPLEFT || number(TIFFTAG_PLANARCONFIG) != PLANARCONFIG_CONTIG)
      return false;
    const int kind = number(TIFFTAG_PHOTOMETRIC);
    if (kind == PHOTOMETRIC_RGB) return bits_ == 8 && samples_ == 3;
    const bool hasColors =
        kind == PHOTOMETRIC_MINISWHITE || kind == PHOTOMETRIC_MINISBLACK || kind == PHOTOMETRIC_PALETTE;
    return hasColors && samples_ == 1 && (bits_ == 1 || bits_ == 4 || bits_ == 8);
  }

  bool load(Pixels& pixels) {
    const std::vector<Color> colors = samples_ == 1 ? colorTable() : std::vector<Color>();
    std::vector<uint8_t> stored(size_t(TIFFScanlineSize(tiff_.get())));
    std::vector<Color> row(size_t(width), Color{0, 0, 0, 255});
    PictureRows rows(width, height);
    int y = 0;
    for (; y < height && TIFFReadScanline(tiff_.get(), stored.data(), uint32_t(y)) == 1; ++y) {
      for (size_t x = 0; x < row.size(); ++x) {
        if (samples_ == 3) {
          std::copy_n(&stored[3 * x], 3, row[x].begin());
        } else {
          const size_t at = x * size_t(bits_);
          row[x] = colors[size_t(stored[at / 8] >> (8 - bits_ - int(at % 8)) & ((1 << bits_) - 1))];
        }
      }
      rows.add(row.front().data());
    }
    if (y > 0) pixels = rows.take();  // show what could be read of a damaged file
    return y > 0;
  }

  int width = 0, height = 0;

 private:
  using Color = std::array<uint8_t, 4>;

  int number(uint32_t tag) const {
    uint16_t value = 0;
    return TIFFGetFieldDefaulted(tiff_.get(), tag, &value) ? value : 0;
  }

  std::vector<Color> colorTable() const {
    const int last = (1 << bits_) - 1, kind = number(TIFFTAG_PHOTOMETRIC);
    uint16_t* parts[3] = {};
    const bool hasPalette =
        kind == PHOTOMETRIC_PALETTE && TIFFGetField(tiff_.get(), TIFFTAG_COLORMAP, &parts[0], &parts[1], &parts[2]);
    std::vector<Color> colors;
    for (int i = 0; i <= last; ++i) {
      const auto gray = uint8_t((kind == PHOTOMETRIC_MINISWHITE ? last - i : i) * 255 / last);
      const auto part = [&](int channel) { return hasPalette ? uint8_t(parts[channel][i] >> 8) : gray; };
      colors.push_back({part(0), part(1), part(2), 255});
    }
    return colors;
  }

  Source source_;
  std::unique_ptr<TIFF, decltype([](TIFF* tiff) { TIFFClose(tiff); })> tiff_;
  int bits_ = 1, samples_ = 1;
};

}  // namespace

bool isLargeTiff(std::string_view file, int& width, int& height) {
  const Scan scan(file);
  if (!scan.hasPlainRows() || double(scan.width) * scan.height <= mostPixels) return false;
  width = scan.width;
  height = scan.height;
  return true;
}

bool loadLargeTiff(std::string_view file, Pixels& pixels) { return Scan(file).load(pixels); }
