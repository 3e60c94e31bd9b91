// Pixels with a depth each: what lies nearer hides what lies behind it.
#pragma once
#include <optional>
#include <span>
#include <vector>

#include "geometry/point.h"
#include "graphics/pixels.h"

class DepthCanvas {
 public:
  explicit DepthCanvas(Pixels& target);
  static constexpr double usualLift = 1.5;

  void keepTo(std::span<const OdGePoint2d> outline);  // nothing is drawn outside, from here on
  // Points in pixels, y downwards, z towards the viewer. A flat face with holes: the even-odd rule over all loops.
  // Where it isn't opaque it hides nothing.
  void face(std::span<const OdGePoint3dArray> loops, uint32_t argb);
  // Edges lie on their faces: lifted so many pixels towards the viewer they win there.
  void line(std::span<const OdGePoint3d> points, uint32_t argb, int width = 1, double lift = usualLift);
  // By hand: more than once, never quite in place, and beyond the ends. In pixels.
  void sketch(std::span<const OdGePoint3d> points, uint32_t argb, int overhang, int jitter);

  // Lines are drawn by finish(), over all faces that aren't opaque. With a colour what is hidden of them shows dotted.
  void linesLast(bool showsHidden, std::optional<uint32_t> hiddenArgb);
  void outlineFaces(int width, uint32_t argb);  // by finish(), too
  void finish();

 private:
  struct Line {
    OdGePoint3d from, to;
    uint32_t argb;
    double lift;
    int width;
  };
  void draw(const Line& line);
  void drawOutline();

  Pixels& pixels_;
  std::vector<float> depths_;
  bool linesLast_ = false, showsHidden_ = false, isFinishing_ = false;
  std::optional<uint32_t> hiddenArgb_;
  std::vector<Line> lines_;
  int outlineWidth_ = 0;
  uint32_t outlineArgb_ = 0;
  std::vector<bool> hasFace_;
};
