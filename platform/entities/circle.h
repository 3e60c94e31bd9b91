#pragma once
#include "entities/curve.h"
#include "entities/extruded.h"
#include "geometry/point_in_plane.h"

// A circle of radius 0 is an empty placeholder and draws nothing.
class OdDbCircle : public Extruded<OdDbCurve> {
  ODRX_CLASS(OdDbCircle, OdDbCurve)
 public:
  OdDbCircle() = default;
  OdDbCircle(const OdGePoint3d& center, const OdGeVector3d& normal, double radius);

  const OdGePoint3d& center() const { return center_; }
  OdResult setCenter(const OdGePoint3d& center);
  double radius() const { return radius_; }
  OdResult setRadius(double radius);

  bool isClosed() const override { return true; }
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // centre, quadrants
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  Range range() const override { return {0, Oda2PI}; }
  OdGePoint3d pointAt(double param) const override;
  OdGeVector3d derivativeAt(double param, int order) const override;
  double distanceAt(double param) const override { return param * radius_; }
  double paramAtDistance(double dist) const override { return dist / radius_; }
  double nearestParam(const OdGePoint3d& point, bool extend) const override;
  using OdDbCurve::nearestParam;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;

 private:
  PointInPlane center_;
  double radius_ = 0;
};
