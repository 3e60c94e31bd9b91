// Lines one pixel thick, straight into the pixels: a drawing consists of little else.
#pragma once
#include <cstdlib>
#include <memory>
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
  // One for each pixel, or more. Memory comes where lines are drawn: for all of a picture it takes longer than a frame.
  class Dots {
   public:
    size_t size() const { return size_; }
    void makeNew(size_t size) {
      all_.reset(static_cast<Dot*>(std::calloc(size, sizeof(Dot)))), size_ = all_ ? size : 0;
    }
    Dot& operator[](size_t i) { return all_[i]; }

   private:
    struct Free {
      void operator()(Dot* dots) const { std::free(dots); }
    };
    std::unique_ptr<Dot[], Free> all_;
    size_t size_ = 0;
  };
  Dots dots;
  uint32_t object = 0;  // the one at hand
};
// Smooth; upright and level lines sit on whole pixels. The colour is not multiplied by its alpha.
void drawHairline(Pixels& pixels, const PixelBox& clip, std::span<const OdGePoint2d> points, uint32_t argb,
                  ObjectCover* cover = nullptr);
