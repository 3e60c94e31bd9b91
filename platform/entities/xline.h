#pragma once
#include "entities/curve.h"

// Unbounded both ways; the base point is a point on it, not an end.
class OdDbXline : public OdDbCurve {
  ODRX_CLASS(OdDbXline, OdDbCurve)
 public:
  OdDbXline() = default;
  OdDbXline(const OdGePoint3d& basePoint, const OdGeVector3d& direction);

  const OdGePoint3d& basePoint() const { return base_; }
  OdResult setBasePoint(const OdGePoint3d& point);
  const OdGeVector3d& unitDir() const { return direction_; }
  OdResult setUnitDir(const OdGeVector3d& direction);  // of any length but zero

  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const override;

  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;  // always fails
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  Range range() const override;
  OdGePoint3d pointAt(double param) const override { return base_ + direction_ * param; }
  OdGeVector3d derivativeAt(double param, int order) const override;
  double distanceAt(double param) const override { return param; }
  double paramAtDistance(double dist) const override { return dist; }
  double nearestParam(const OdGePoint3d& point, bool extend) const override;
  double nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;

 private:
  OdGePoint3d base_;
  OdGeVector3d direction_{1, 0, 0};
};
