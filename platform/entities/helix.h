#pragma once
#include "entities/spline.h"

// A helix, stored as a spline that is recalculated whenever one of its parameters changes. Split pieces are helices,
// too.
class OdDbHelix : public OdDbSpline {
  ODRX_CLASS(OdDbHelix, OdDbSpline)
 public:
  enum ConstrainType { kTurnHeight = 0, kTurns = 1, kHeight = 2 };  // kept when other values change

  OdDbHelix();                                                 // three turns, height and radius 1
  const OdGePoint3d& axisPoint() const { return axisPoint_; }  // centre of the base
  OdResult setAxisPoint(const OdGePoint3d& point, bool moveStartPoint = true);
  const OdGeVector3d& axisVector() const { return axis_; }
  OdResult setAxisVector(const OdGeVector3d& axis);
  OdGePoint3d startPoint() const { return axisPoint_ + startDirection_ * baseRadius_; }
  OdResult setStartPoint(const OdGePoint3d& point);
  double baseRadius() const { return baseRadius_; }
  OdResult setBaseRadius(double radius);  // fails if both base and top radius would be 0
  double topRadius() const { return topRadius_; }
  OdResult setTopRadius(double radius);
  double height() const { return turns_ * turnHeight_; }  // along the axis; may be negative
  OdResult setHeight(double height);
  double turns() const { return turns_; }  // greater than 0, up to 500
  OdResult setTurns(double turns);
  double turnHeight() const { return turnHeight_; }
  OdResult setTurnHeight(double height);
  bool twist() const { return counterClockwise_; }
  OdResult setTwist(bool counterClockwise);
  ConstrainType constrain() const { return constrain_; }
  OdResult setConstrain(ConstrainType constrain);

  OdResult reverseCurve() override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override {
    points.append(axisPoint_);
    return eOk;
  }
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return OdDbEntity::moveGripPointsAt(indices, offset);  // skips the control point grips of the spline
  }
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;  // fails for non-uniform scaling
  void describe(Facts& facts) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  // Changes parameters and recalculates the curve. Fails, and changes nothing, if the result is no valid helix.
  template <class Change>
  OdResult remake(Change change);
  bool isSound() const;
  void makeCurve();
  OdGeVector3d directionAt(double part) const;  // from the axis to the curve; `part` is 0 at the start, 1 at the end

  OdGePoint3d axisPoint_;
  OdGeVector3d axis_{0, 0, 1}, startDirection_{1, 0, 0};
  double baseRadius_ = 1, topRadius_ = 1, turns_ = 3, turnHeight_ = 1;
  ConstrainType constrain_ = kTurns;
  bool counterClockwise_ = true;
  int release_ = 29, maintenance_ = 63;  // of the program that made it; only preserved for others
};
