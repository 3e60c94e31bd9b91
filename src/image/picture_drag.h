// Drags the outline of an image or underlay while the user specifies insertion point, scale and rotation.
#pragma once
#include "controls/attach_dialog.h"
#include "editor/jig.h"
#include "entities/polyline.h"

class PictureDrag : public KvEdJig {
 public:
  bool run(const TypedPlacement& typed = {});    // returns false on Esc
  OdGePoint3d origin() const { return point_; }  // in WCS, like side()
  OdGeVector3d side(bool upper) const;
  double scale() const { return scale_; }
  double rotation() const { return rotation_; }  // relative to the X axis of the UCS

 protected:
  enum Stage { kPoint, kScale, kRotation };
  PictureDrag();
  int ask(Stage stage, const OdString& prompt, int controls, const OdString& keywords = {});
  virtual bool askPoint() = 0;  // these return false on Esc
  virtual bool askScale() = 0;
  virtual bool askRotation() = 0;
  bool askUnit(const OdString& now);  // asks for INSUNITS; returns false if it wasn't changed

  OdGePoint2d size_{1, 1};  // size at scale 1
  OdGePoint2d least_;       // lower left corner relative to the insertion point
  OdGePoint3d point_;
  double scale_ = 1, rotation_ = 0;

 private:
  int sampler() override;
  bool update() override;
  double pickedDistance(const OdGePoint3d& base, const OdGePoint3d& pick) const override;
  OdDbEntity* entity() const override { return outline_.get(); }

  Stage stage_ = kPoint;
  std::unique_ptr<OdDbPolyline> outline_;
};
