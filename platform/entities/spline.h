#pragma once
#include "entities/curve.h"

class OdGeNurbCurve3d;

// A NURBS curve, optionally made from fit points. Changing control points drops the fit data.
class OdDbSpline : public OdDbCurve {
  ODRX_CLASS(OdDbSpline, OdDbCurve)
 public:
  OdDbSpline() = default;
  OdDbSpline(int degree, bool rational, bool closed, bool periodic, const OdGePoint3dArray& controlPoints,
             const OdGeDoubleArray& knots, const OdGeDoubleArray& weights = {}, double controlPointTolerance = 1e-10,
             double knotTolerance = 1e-10);
  // Through the points; zero tangents leave the ends free.
  OdDbSpline(const OdGePoint3dArray& fitPoints, const OdGeVector3d& startTangent, const OdGeVector3d& endTangent,
             int degree = 3, double fitTolerance = 0);
  explicit OdDbSpline(const OdGeNurbCurve3d& curve);

  int degree() const { return degree_; }
  bool isRational() const { return !weights_.empty(); }

  bool hasFitData() const { return !fitPoints_.empty(); }
  OdResult getFitData(OdGePoint3dArray& points, int& degree, double& tolerance, bool& tangentsExist,
                      OdGeVector3d& startTangent, OdGeVector3d& endTangent) const;
  OdResult setFitData(const OdGePoint3dArray& points, int degree, double tolerance, const OdGeVector3d& startTangent,
                      const OdGeVector3d& endTangent);
  int numFitPoints() const { return int(fitPoints_.size()); }
  OdResult getFitPointAt(int index, OdGePoint3d& point) const;
  OdResult setFitPointAt(int index, const OdGePoint3d& point);
  OdResult insertFitPointAt(int index, const OdGePoint3d& point);  // the point lands there; -1 like 0: new first point
  OdResult removeFitPointAt(int index);
  double fitTolerance() const { return fitTolerance_; }
  OdResult setFitTol(double tolerance);
  OdResult getFitTangents(OdGeVector3d& start, OdGeVector3d& end) const;
  OdResult setFitTangents(const OdGeVector3d& start, const OdGeVector3d& end);
  OdResult purgeFitData();
  OdResult updateFitData();  // made anew from the curve

  int numControlPoints() const { return int(controlPoints_.size()); }
  OdResult getControlPointAt(int index, OdGePoint3d& point) const;
  OdResult setControlPointAt(int index, const OdGePoint3d& point);
  double weightAt(int index) const;
  OdResult setWeightAt(int index, double weight);
  OdResult insertKnot(double param);
  OdResult elevateDegree(int degree);  // at most 25
  OdResult getNurbsData(int& degree, bool& rational, bool& closed, bool& periodic, OdGePoint3dArray& controlPoints,
                        OdGeDoubleArray& knots, OdGeDoubleArray& weights, double& controlPointTolerance,
                        double& knotTolerance) const;
  OdResult setNurbsData(int degree, bool rational, bool closed, bool periodic, const OdGePoint3dArray& controlPoints,
                        const OdGeDoubleArray& knots, const OdGeDoubleArray& weights,
                        double controlPointTolerance = 1e-10, double knotTolerance = 1e-10);

  // Lightweight for a planar spline, else a 3D polyline: precision + 1 chords per control point.
  OdResult toPolyline(std::unique_ptr<OdDbCurve>& polyline, int precision = 10, int maxSegments = 10000) const;

  bool isClosed() const override { return closed_ || periodic_; }  // equal ends alone don't close a spline
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult reverseCurve() override;
  OdResult getSpline(std::unique_ptr<OdDbSpline>& spline) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  Range range() const override;
  OdGePoint3d pointAt(double param) const override;
  OdGeVector3d derivativeAt(double param, int order) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;

 private:
  OdGePoint3dArray controlPoints_, fitPoints_;
  OdGeDoubleArray knots_, weights_;
  OdGeVector3d startTangent_, endTangent_;
  double controlPointTolerance_ = 1e-10, knotTolerance_ = 1e-10, fitTolerance_ = 0;
  int degree_ = 3;
  bool closed_ = false, periodic_ = false;
};
