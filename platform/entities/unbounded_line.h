// Base class of rays and construction lines: a base point and a direction.
#pragma once
#include "entities/curve.h"

class UnboundedLine : public OdDbCurve {
 public:
  const OdGePoint3d& basePoint() const { return base_; }
  OdResult setBasePoint(const OdGePoint3d& point);
  const OdGeVector3d& unitDir() const { return direction_; }
  OdResult setUnitDir(const OdGeVector3d& direction);  // any non-zero length

  OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;  // always fails: there are none
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  UnboundedLine() = default;
  UnboundedLine(const OdGePoint3d& basePoint, const OdGeVector3d& direction);
  virtual const wchar_t* subclassMarker() const = 0;
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  void describe(Facts& facts) const override;
  OdGePoint3d pointAt(double param) const override { return base_ + direction_ * param; }
  OdGeVector3d derivativeAt(double param, int order) const override;
  double distanceAt(double param) const override { return param; }
  double paramAtDistance(double dist) const override { return dist; }
  double nearestParam(const OdGePoint3d& point, bool extend) const override;
  double nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const override;

  OdGePoint3d base_;
  OdGeVector3d direction_{1, 0, 0};
};
