#pragma once
#include "entities/curve.h"
#include "entities/extruded.h"

class OdDbLine : public Extruded<OdDbCurve> {
  ODRX_CLASS(OdDbLine, OdDbCurve)
 public:
  OdDbLine() = default;
  OdDbLine(const OdGePoint3d& start, const OdGePoint3d& end) : start_(start), end_(end) {}

  const OdGePoint3d& startPoint() const { return start_; }
  const OdGePoint3d& endPoint() const { return end_; }
  OdResult setStartPoint(const OdGePoint3d& point);
  OdResult setEndPoint(const OdGePoint3d& point);

  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const override;
  OdResult reverseCurve() override;
  OdResult getArea(double& area) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // start, end, middle
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override;
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  Range range() const override { return {0, start_.distanceTo(end_)}; }
  OdGePoint3d pointAt(double param) const override;
  OdGeVector3d derivativeAt(double param, int order) const override;
  double distanceAt(double param) const override { return param; }
  double paramAtDistance(double dist) const override { return dist; }
  double nearestParam(const OdGePoint3d& point, bool extend) const override;
  double nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;
  OdResult setRange(double start, double end) override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;

 private:
  OdGeVector3d unitDir() const { return (end_ - start_).normal(); }

  OdGePoint3d start_, end_;
};
