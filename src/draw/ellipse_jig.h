// The preview and prompts of the ELLIPSE command, with the ellipse defined so far. WCS.
#pragma once
#include "editor/jig.h"
#include "entities/ellipse.h"

class CKvEllipseCmdJig final : public KvEdJig {
 public:
  enum Step {
    kAxisEnd,  // needs the centre
    kOtherEnd,
    kOtherAxis,
    kRotation,
    kRadius,  // of an isometric circle
    kDiameter,
    kStartAngle,
    kEndAngle,
    kStartParam,
    kEndParam,
    kIncludedAngle,
    kIncludedParam,
  };

  CKvEllipseCmdJig();
  int ask(Step step, const OdString& prompt, const OdString& keywords = {});

  OdGePoint3d center, axisEnd;
  const OdDbEllipse& ellipse() const { return preview_; }
  double ratio() const { return ratio_; }  // 0 until both axes are valid

 private:
  int sampler() override;
  double pickedAngle(double direction) const override;
  bool update() override;
  OdDbEntity* entity() const override { return ratio_ > 0 ? &preview_ : nullptr; }

  void setAxes(const OdGeVector3d& first, double other);
  void setIsometricCircle(double radius);
  void endAt(double end, bool asParam);

  Step step_ = kAxisEnd;
  const OdGeVector3d normal_;
  double value_ = 0, ratio_ = 0;
  mutable OdDbEllipse preview_;
};
