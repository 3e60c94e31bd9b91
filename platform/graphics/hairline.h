// Lines one pixel thick, straight into the pixels: a drawing consists of little else.
#pragma once
#include <span>
#include <vector>

#include "geometry/point.h"
#include "graphics/pixels.h"

struct PixelBox {
  int left = 0, top = 0, right = 0, bottom = 0;  // the last two lie outside
};
// How much the lines of a half transparent object have covered of each pixel: where they cross they don't add up.
struct ObjectCover {
  struct Dot {
    uint32_t object = 0;
    float part = 0;
  };
  std::vector<Dot> dots;  // one for each pixel, or more
  uint32_t object = 0;    // the one at hand
};
// Smooth; upright and level lines sit on whole pixels. The colour is not multiplied by its alpha.
void drawHairline(Pixels& pixels, const PixelBox& clip, std::span<const OdGePoint2d> points, uint32_t argb,
                  ObjectCover* cover = nullptr);
