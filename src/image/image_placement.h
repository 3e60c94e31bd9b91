// Lets the user place an image: insertion point, scale and rotation.
#pragma once
#include "image/picture_drag.h"

class ImagePlacement final : public PictureDrag {
 public:
  // `pixelSize` is in millimetres, or 0 if the file doesn't contain a resolution.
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
