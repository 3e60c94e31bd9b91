// The outline of a picture follows the cursor while the user gives its point, its size and its turn.
#pragma once
#include "controls/attach_dialog.h"
#include "editor/jig.h"
#include "entities/polyline.h"

class PictureDrag : public KvEdJig {
 public:
  bool run(const TypedPlacement& typed = {});    // false on Esc
  OdGePoint3d origin() const { return point_; }  // WCS, as the sides
  OdGeVector3d side(bool upper) const;
  double scale() const { return scale_; }
  double rotation() const { return rotation_; }  // from the X axis of the UCS

 protected:
  enum Stage { kPoint, kScale, kRotation };
  PictureDrag();
  int ask(Stage stage, const OdString& prompt, int controls, const OdString& keywords = {});
  virtual bool askPoint() = 0;  // false on Esc, as the others
  virtual bool askScale() = 0;
  virtual bool askRotation() = 0;
  bool askUnit(const OdString& now);  // of the drawing; false: it keeps its own

  OdGePoint2d size_{1, 1};  // at scale 1
  OdGePoint2d least_;       // its lower left corner, seen from the point that is given
  OdGePoint3d point_;
  double scale_ = 1, rotation_ = 0;

 private:
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override { return outline_.get(); }

  Stage stage_ = kPoint;
  std::unique_ptr<OdDbPolyline> outline_;
};
