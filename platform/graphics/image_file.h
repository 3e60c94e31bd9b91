// Loads and saves images: PNG, BMP, JPEG and TIFF; GIF, TGA, PCX, scans (CALS), PICT, the first frame of FLIC and
// satellite images (.bil, .bsq with a header file) can only be read. Files are read by a sandboxed program and written
// by a library that is loaded on first use.
#pragma once
#include <memory>
#include <string_view>

#include "core/text.h"
#include "graphics/pixels.h"

struct ImageInfo {
  OdString format;                          // "png", "jpeg", …
  int depth = 24;                           // bits per pixel in the file
  double xResolution = 0, yResolution = 0;  // pixels per inch; 0 if the file doesn't say
  // Number of clockwise quarter turns applied when reading, since photos and scans may be stored sideways.
  int quarterTurns = 0;
  bool isCutOff = false;  // set by readPicture(): a part of the picture is missing in the file
};

// Larger images are reduced while loading, because each pixel takes four bytes of memory.
constexpr double mostPixels = 1e8;

// Returns false, with nothing changed, if the file isn't a readable image.
bool loadImage(std::wstring_view path, Pixels& pixels, ImageInfo& info);
// The JPEG file that the pixels were read from, without its metadata: PDF pages embed it as it is.
struct JpegFile {
  std::string bytes;
  bool isGray = false;
  // A deleter: the data live as long as the pixels, and copies don't have them.
  void operator()(const Pixels* pixels) const { delete pixels; }
};
std::shared_ptr<const Pixels> withJpegFile(Pixels pixels, std::string_view file);
const JpegFile* jpegOf(const std::shared_ptr<const Pixels>& pixels);  // null: there is none
// The size and the information alone.
bool readImageInfo(std::wstring_view path, int& width, int& height, ImageInfo& info);
// Satellite images (.bil, .bsq) are bare numbers. Returns the text file beside them that describes these; empty if
// there is none or the picture needs none.
OdString headerFileOf(std::wstring_view picture);
// Whether the end of a PNG or JPEG file or of a scan is missing. Its lower part then appears grey or white.
bool isPictureCutOff(std::wstring_view path);
// The file extension determines the format.
bool saveImage(std::wstring_view path, const Pixels& pixels, double resolution = 0);
