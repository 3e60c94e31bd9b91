// How the colours of a picture show.
#pragma once
#include <memory>

#include "graphics/pixels.h"

struct PictureColors {
  int brightness = 50, contrast = 50;  // 50: as they are
  int fade = 0;                        // lets the background through
  bool isTransparent = true;           // the picture's own transparency counts
  bool isMonochrome = false;
  bool operator==(const PictureColors&) const = default;
};
// The picture itself where nothing changes.
std::shared_ptr<const Pixels> inColors(const std::shared_ptr<const Pixels>& picture, const PictureColors& colors);
