// Base class of lightweight and 2D polylines: planar, with bulges and widths. Both can be read and changed as an
// OdGiPolyline.
#pragma once
#include "entities/segmented_curve.h"
#include "graphics/draw.h"

class PlanarPolyline : public SegmentedCurve {
 public:
  virtual OdGiPolyline shape() const = 0;  // as drawn; of a fitted polyline the vertices created by fitting
  virtual OdResult setShape(const OdGiPolyline& shape) = 0;
  // A new polyline of the same class.
  virtual std::unique_ptr<PlanarPolyline> withShape(const OdGiPolyline& shape) const = 0;

  double thickness() const override { return thickness_; }
  OdResult setThickness(double thickness) override;
  double elevation() const override { return elevation_; }
  OdResult setElevation(double elevation) override;
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;  // keeps the 2D coordinates of the vertices
  bool isClosed() const override { return closed_; }

  OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const override;
  OdResult reverseCurve() override;
  void matchProperties(const OdDbEntity& source, uint32_t flags) override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // the vertices
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  std::vector<PathSegment> segments() const override;
  std::unique_ptr<OdDbCurve> part(double from, double to) const override;
  OdResult setRange(double start, double end) override;

  OdGeVector3d normal_{0, 0, 1};
  double elevation_ = 0, thickness_ = 0;
  bool closed_ = false, plinegen_ = false;
};
