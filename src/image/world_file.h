// Where a picture lies in the world: six numbers beside the picture file (.tfw, .jgw).
#pragma once
#include <string_view>

#include "geometry/point.h"

class WorldFile {
 public:
  bool read(std::string_view text);  // false for anything but six numbers that span an area
  // The whole picture of so many pixels.
  OdGeVector3d side(const OdGePoint2d& pixels) const { return right_ * pixels.x; }
  OdGeVector3d upper(const OdGePoint2d& pixels) const { return down_ * -pixels.y; }
  OdGePoint3d lowerLeft(const OdGePoint2d& pixels) const { return upperLeft_ - (right_ + down_) * 0.5 - upper(pixels); }

 private:
  OdGeVector3d right_, down_;  // one pixel on
  OdGePoint3d upperLeft_;      // the centre of that pixel
};
