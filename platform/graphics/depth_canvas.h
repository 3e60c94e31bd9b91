// Pixels with a depth each: what lies nearer hides what lies behind it.
#pragma once
#include <span>
#include <vector>

#include "geometry/point.h"
#include "graphics/pixels.h"

class DepthCanvas {
 public:
  explicit DepthCanvas(Pixels& target);

  void keepTo(std::span<const OdGePoint2d> outline);  // nothing is drawn outside, from here on
  // Points in pixels, y downwards, z towards the viewer. A flat face with holes: the even-odd rule over all loops.
  void face(std::span<const OdGePoint3dArray> loops, uint32_t rgb);
  void line(std::span<const OdGePoint3d> points, uint32_t rgb);

 private:
  Pixels& pixels_;
  std::vector<float> depths_;
};
