// Draws antialiased lines of one pixel width directly into the pixels. Most lines of a drawing take this path.
#pragma once
#include <cstdlib>
#include <memory>
#include <span>
#include <vector>

#include "geometry/point.h"
#include "graphics/pixels.h"

struct PixelBox {
  int left = 0, top = 0, right = 0, bottom = 0;  // right and bottom are exclusive
};
// How much of each pixel the lines of a translucent object cover, so that the colour doesn't add up where its own lines
// cross.
struct ObjectCover {
  struct Dot {
    uint32_t object = 0;
    float part = 0;
  };
  // One entry per pixel. calloc() lets the system provide memory only for the parts that are used; clearing it for the
  // whole picture would take longer than a frame.
  class Dots {
   public:
    size_t size() const { return size_; }
    void makeNew(size_t size) {
      all_.reset(static_cast<Dot*>(std::calloc(size, sizeof(Dot))));
      size_ = all_ ? size : 0;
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
  uint32_t object = 0;  // the current object
};
// Horizontal and vertical lines are aligned to whole pixels. argb isn't premultiplied.
void drawHairline(Pixels& pixels, const PixelBox& clip, std::span<const OdGePoint2d> points, uint32_t argb,
                  ObjectCover* cover = nullptr);
