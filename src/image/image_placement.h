// The user places an image: its point, size and turn.
#pragma once
#include "image/picture_drag.h"

class ImagePlacement final : public PictureDrag {
 public:
  // In pixels, and in millimetres for one pixel; 0 when the file doesn't say.
  ImagePlacement(const OdGePoint2d& pixels, const OdGePoint2d& pixelSize);
  OdGePoint2d size() const { return size_; }  // in drawing units at scale 1

 private:
  void measure();
  bool askPoint() override;
  bool askScale() override;
  bool askRotation() override;
  void askUnits();

  OdGePoint2d pixels_, pixelSize_;
};
