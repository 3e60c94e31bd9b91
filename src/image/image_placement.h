// The user places an image: its point, size and turn, while its outline follows the cursor.
#pragma once
#include "editor/jig.h"
#include "entities/polyline.h"

class ImagePlacement final : public KvEdJig {
 public:
  // In pixels, and in millimetres for one pixel; 0 when the file doesn't say.
  ImagePlacement(const OdGePoint2d& pixels, const OdGePoint2d& pixelSize);
  bool run();  // false on Esc

  OdGePoint3d origin() const { return point_; }  // WCS, as the sides
  OdGeVector3d side(bool upper) const;

 private:
  enum Stage { kPoint, kScale, kRotation };
  int sampler() override;
  bool update() override { return showOutline(), true; }
  OdDbEntity* entity() const override { return outline_.get(); }

  void showOutline();
  void measure();
  bool askPoint();
  bool askScale();
  bool askRotation();
  void askUnits();

  Stage stage_ = kPoint;
  OdGePoint2d pixels_, pixelSize_, size_;  // the size in drawing units at scale 1
  OdGePoint3d point_;
  double scale_ = 1, rotation_ = 0;
  std::unique_ptr<OdDbPolyline> outline_;
};
