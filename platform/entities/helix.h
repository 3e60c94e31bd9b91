#pragma once
#include "entities/spline.h"

// A spline that is made anew whenever one of its measures changes. Its pieces are helices too.
class OdDbHelix : public OdDbSpline {
  ODRX_CLASS(OdDbHelix, OdDbSpline)
 public:
  enum ConstrainType { kTurnHeight = 0, kTurns = 1, kHeight = 2 };  // what stays when another measure changes

  OdDbHelix();                                                 // three turns of height and radius 1
  const OdGePoint3d& axisPoint() const { return axisPoint_; }  // centre of the base
  OdResult setAxisPoint(const OdGePoint3d& point, bool moveStartPoint = true);
  const OdGeVector3d& axisVector() const { return axis_; }
  OdResult setAxisVector(const OdGeVector3d& axis);
  OdGePoint3d startPoint() const { return axisPoint_ + startDirection_ * baseRadius_; }
  OdResult setStartPoint(const OdGePoint3d& point);
  double baseRadius() const { return baseRadius_; }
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

  OdResult reverseCurve() override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override { return points.append(axisPoint_), eOk; }
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return OdDbEntity::moveGripPointsAt(indices, offset);  // its curve has no points of its own
  }
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;  // uneven scaling leaves a plain spline
  void describe(Facts& facts) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  // Changes some of the measures and makes the curve anew; refused when they make no helix.
  template <class Change>
  OdResult remake(Change change);
  bool isSound() const;
  void makeCurve();
  OdGeVector3d directionAt(double part) const;  // from the axis, at a part of the whole way

  OdGePoint3d axisPoint_;
  OdGeVector3d axis_{0, 0, 1}, startDirection_{1, 0, 0};
  double baseRadius_ = 1, topRadius_ = 1, turns_ = 3, turnHeight_ = 1;
  ConstrainType constrain_ = kTurns;
  bool counterClockwise_ = true;
};
