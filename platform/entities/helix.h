#pragma once
#include "entities/spline.h"

// A spline that is made anew whenever one of its measures changes.
class OdDbHelix : public OdDbSpline {
  ODRX_CLASS(OdDbHelix, OdDbSpline)
 public:
  enum ConstrainType { kTurnHeight = 0, kTurns = 1, kHeight = 2 };  // what stays when another measure changes

  OdDbHelix() = default;
  const OdGePoint3d& axisPoint() const { return axisPoint_; }
  OdResult setAxisPoint(const OdGePoint3d& point, bool moveStartPoint = true);
  const OdGeVector3d& axisVector() const { return axisVector_; }
  OdResult setAxisVector(const OdGeVector3d& axis);
  const OdGePoint3d& startPoint() const { return startPoint_; }
  OdResult setStartPoint(const OdGePoint3d& point);
  double baseRadius() const;
  OdResult setBaseRadius(double radius);  // base and top radius may not both be 0
  double topRadius() const { return topRadius_; }
  OdResult setTopRadius(double radius);
  double height() const { return turns_ * turnHeight_; }  // signed, along the axis
  OdResult setHeight(double height);
  double turns() const { return turns_; }  // above 0, at most 500
  OdResult setTurns(double turns);
  double turnHeight() const { return turnHeight_; }
  OdResult setTurnHeight(double height);
  bool twist() const { return counterClockwise_; }
  OdResult setTwist(bool counterClockwise);
  ConstrainType constrain() const { return constrain_; }
  OdResult setConstrain(ConstrainType constrain);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  void describe(Facts& facts) const override;

 private:
  OdResult rebuild();

  OdGePoint3d axisPoint_, startPoint_{1, 0, 0};
  OdGeVector3d axisVector_{0, 0, 1};
  double topRadius_ = 1, turns_ = 3, turnHeight_ = 1;
  ConstrainType constrain_ = kTurns;
  bool counterClockwise_ = true;
};
