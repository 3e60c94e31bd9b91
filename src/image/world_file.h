// World file with the georeference of an image: six numbers in a text file next to the image (.tfw, .jgw).
#pragma once
#include <string_view>

#include "geometry/point.h"

class WorldFile {
 public:
  bool read(std::string_view text);  // returns false unless it contains six numbers that span an area
  // These take the size of the image in pixels and return vectors for the whole image.
  OdGeVector3d side(const OdGePoint2d& pixels) const { return right_ * pixels.x; }
  OdGeVector3d upper(const OdGePoint2d& pixels) const { return down_ * -pixels.y; }
  OdGePoint3d lowerLeft(const OdGePoint2d& pixels) const { return upperLeft_ - (right_ + down_) * 0.5 - upper(pixels); }

 private:
  OdGeVector3d right_, down_;  // vectors from one pixel to the next
  OdGePoint3d upperLeft_;      // centre of the upper left pixel
};
