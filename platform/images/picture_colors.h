// How the colours of a picture show.
#pragma once
#include <memory>

#include "graphics/pixels.h"

struct PictureColors {
  int brightness = 50, contrast = 50;  // 50: as they are
  int fade = 0;                        // lets the background through
  bool isTransparent = true;           // the picture's own transparency counts
  bool isWhiteClear = false;           // paper of scans in black and white: what lies below shows through
  bool isInkLight = false;             // of these scans, on a dark ground
  bool isMonochrome = false;
  bool isDraft = false;  // large pictures show with a sixteenth of their pixels
  bool operator==(const PictureColors&) const = default;
};
// The picture itself where nothing changes.
std::shared_ptr<const Pixels> inColors(const std::shared_ptr<const Pixels>& picture, const PictureColors& colors);

// Does it once for all times that the same is asked for. Null when there is not enough memory for a copy.
class ColoredPicture {
 public:
  std::shared_ptr<const Pixels> of(const std::shared_ptr<const Pixels>& picture, const PictureColors& colors);

 private:
  std::weak_ptr<const Pixels> picture_;
  PictureColors colors_;
  std::shared_ptr<const Pixels> changed_;  // null: it shows as it is, and whoever has read it decides how long it stays
};
