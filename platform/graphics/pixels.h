// A raster image in memory.
#pragma once
#include <cstdint>
#include <vector>

struct Pixels {
  int width = 0, height = 0;
  std::vector<uint32_t> argb;  // rows from top to bottom, 0xAARRGGBB, premultiplied alpha
  double scale = 1;            // device pixels per window coordinate on high-resolution screens

  Pixels() = default;
  Pixels(int width, int height, uint32_t fill = 0)
      : width(width), height(height), argb(size_t(width) * size_t(height), fill) {}
  bool isEmpty() const { return argb.empty(); }
  uint32_t at(int x, int y) const { return argb[size_t(y) * width + x]; }
  uint32_t& at(int x, int y) { return argb[size_t(y) * width + x]; }
};
