#pragma once
#include "entities/curve.h"
#include "entities/extruded.h"
#include "geometry/point_in_plane.h"

// A circular arc, counter-clockwise about its normal. Angles are measured from the ECS X axis; the end angle is always
// greater than the start angle.
class OdDbArc : public Extruded<OdDbCurve> {
  ODRX_CLASS(OdDbArc, OdDbCurve)
 public:
  OdDbArc() = default;
  OdDbArc(const OdGePoint3d& center, const OdGeVector3d& normal, double radius, double startAngle, double endAngle);
  OdDbArc(const OdGePoint3d& center, double radius, double startAngle, double endAngle)
      : OdDbArc(center, OdGeVector3d::kZAxis, radius, startAngle, endAngle) {}

  const OdGePoint3d& center() const { return center_; }
  OdResult setCenter(const OdGePoint3d& center);
  double radius() const { return radius_; }
  OdResult setRadius(double radius);
  double startAngle() const { return startAngle_; }
  OdResult setStartAngle(double angle);
  double endAngle() const { return endAngle_; }
  OdResult setEndAngle(double angle);

  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // centre, start, end, middle
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override;
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;  // keeps the bulge
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  Range range() const override { return {startAngle_, endAngle_}; }
  double period() const override { return Oda2PI; }
  OdGePoint3d pointAt(double param) const override;
  OdGeVector3d derivativeAt(double param, int order) const override;
  double distanceAt(double param) const override { return (param - startAngle_) * radius_; }
  double paramAtDistance(double dist) const override { return startAngle_ + dist / radius_; }
  double nearestParam(const OdGePoint3d& point, bool extend) const override;
  using OdDbCurve::nearestParam;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;
  OdResult setRange(double start, double end) override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;

 private:
  void setAngles(double start, double end);

  PointInPlane center_;
  double radius_ = 0, startAngle_ = 0, endAngle_ = Oda2PI;
};
