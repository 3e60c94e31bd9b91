// Colour adjustments of images and underlays.
#pragma once
#include <memory>

#include "graphics/pixels.h"

struct PictureColors {
  int brightness = 50, contrast = 50;  // 50: unchanged
  int fade = 0;                        // percentage of the background colour
  bool isTransparent = true;           // respects the alpha channel of the file
  bool isWhiteClear = false;           // for bitonal scans: white becomes transparent
  bool isInkLight = false;             // for bitonal scans on dark backgrounds: draws black as a light colour
  bool isMonochrome = false;
  bool isDraft = false;  // draws large images with a sixteenth of their pixels
  bool operator==(const PictureColors&) const = default;
};
// Returns the picture itself if the colours don't change.
std::shared_ptr<const Pixels> inColors(const std::shared_ptr<const Pixels>& picture, const PictureColors& colors);

// Caches the adjusted copy for one image. Returns null if there isn't enough memory for it.
class ColoredPicture {
 public:
  std::shared_ptr<const Pixels> of(const std::shared_ptr<const Pixels>& picture, const PictureColors& colors);

 private:
  std::weak_ptr<const Pixels> picture_;
  PictureColors colors_;
  // Null if no copy is needed: the original's owner decides how long that is kept.
  std::shared_ptr<const Pixels> changed_;
};
