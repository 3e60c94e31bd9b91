#pragma once
#include "entities/curve.h"

// Centre + cos t · major axis + sin t · minor axis; the minor axis is 90° counter-clockwise from the major axis about
// the normal. "Angle" is the true angle from the major axis, "param" is t. Closed if the range is a full turn.
class OdDbEllipse : public OdDbCurve {
  ODRX_CLASS(OdDbEllipse, OdDbCurve)
 public:
  OdDbEllipse() = default;
  OdDbEllipse(const OdGePoint3d& center, const OdGeVector3d& normal, const OdGeVector3d& majorAxis, double radiusRatio,
              double startAngle = 0, double endAngle = Oda2PI);

  // A ratio above 1 exchanges the axes.
  OdResult set(const OdGePoint3d& center, const OdGeVector3d& normal, const OdGeVector3d& majorAxis, double radiusRatio,
               double startAngle = 0, double endAngle = Oda2PI);
  // Like set(), with parameters instead of angles.
  OdResult setParametric(const OdGePoint3d& center, const OdGeVector3d& normal, const OdGeVector3d& majorAxis,
                         double radiusRatio, double startParam, double endParam);
  const OdGePoint3d& center() const { return center_; }
  OdResult setCenter(const OdGePoint3d& center);
  const OdGeVector3d& majorAxis() const { return majorAxis_; }
  OdGeVector3d minorAxis() const { return normal_.crossProduct(majorAxis_) * radiusRatio_; }
  double majorRadius() const { return majorAxis_.length(); }
  double minorRadius() const { return majorAxis_.length() * radiusRatio_; }
  double radiusRatio() const { return radiusRatio_; }
  OdResult setRadiusRatio(double ratio);
  double startAngle() const;
  OdResult setStartAngle(double angle);
  double endAngle() const;
  OdResult setEndAngle(double angle);
  double startParam() const { return startParam_; }
  OdResult setStartParam(double param);
  double endParam() const { return endParam_; }
  OdResult setEndParam(double param);
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;  // rotates the major axis, too

  bool isClosed() const override;
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override;  // the end points; for a full ellipse the centre
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;  // keeps the shape
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  Range range() const override { return {startParam_, endParam_}; }
  OdGePoint3d pointAt(double param) const override;
  OdGeVector3d derivativeAt(double param, int order) const override;
  double period() const override { return Oda2PI; }
  double nearestParam(const OdGePoint3d& point, bool extend) const override;
  using OdDbCurve::nearestParam;
  double paramAtDistance(double dist) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;
  OdResult setRange(double start, double end) override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;

 private:
  void setParams(double start, double end);

  OdGePoint3d center_;
  OdGeVector3d normal_{0, 0, 1}, majorAxis_{1, 0, 0};
  double radiusRatio_ = 1, startParam_ = 0, endParam_ = Oda2PI;
};
