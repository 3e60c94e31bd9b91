#pragma once
#include "entities/curve.h"
#include "geometry/nurbs3d.h"

// A NURBS curve, optionally defined by fit points. Changing a control point removes the fit data.
class OdDbSpline : public OdDbCurve {
  ODRX_CLASS(OdDbSpline, OdDbCurve)
 public:
  OdDbSpline() = default;
  OdDbSpline(int degree, bool rational, bool closed, bool periodic, const OdGePoint3dArray& controlPoints,
             const OdGeDoubleArray& knots, const OdGeDoubleArray& weights = {}, double controlPointTolerance = 1e-10,
             double knotTolerance = 1e-10);
  // Interpolates the fit points. A zero tangent leaves the direction at that end free.
  OdDbSpline(const OdGePoint3dArray& fitPoints, const OdGeVector3d& startTangent, const OdGeVector3d& endTangent,
             int degree = 3, double fitTolerance = 0);
  explicit OdDbSpline(const OdGeNurbCurve3d& curve);

  int degree() const { return curve_.degree(); }
  bool isRational() const { return curve_.isRational(); }
  const OdGeNurbCurve3d& curve() const { return curve_; }
  OdResult setCurve(const OdGeNurbCurve3d& curve);  // including its fit data

  bool hasFitData() const;  // whether there are fit points that reproduce this curve
  OdResult getFitData(OdGePoint3dArray& points, int& degree, double& tolerance, bool& tangentsExist,
                      OdGeVector3d& startTangent, OdGeVector3d& endTangent) const;
  OdResult setFitData(const OdGePoint3dArray& points, int degree, double tolerance, const OdGeVector3d& startTangent,
                      const OdGeVector3d& endTangent);
  int numFitPoints() const;
  OdResult getFitPointAt(int index, OdGePoint3d& point) const;
  OdResult setFitPointAt(int index, const OdGePoint3d& point);
  // Becomes point `index`; -1 and 0 insert at the start.
  OdResult insertFitPointAt(int index, const OdGePoint3d& point);
  OdResult removeFitPointAt(int index);
  double fitTolerance() const;
  OdResult setFitTol(double tolerance);
  OdResult getFitTangents(OdGeVector3d& start, OdGeVector3d& end) const;
  OdResult setFitTangents(const OdGeVector3d& start, const OdGeVector3d& end);
  OdResult purgeFitData();
  OdResult updateFitData();  // creates fit data from the curve

  int numControlPoints() const { return curve_.numControlPoints(); }
  OdResult getControlPointAt(int index, OdGePoint3d& point) const;
  OdResult setControlPointAt(int index, const OdGePoint3d& point);
  double weightAt(int index) const;
  OdResult setWeightAt(int index, double weight);
  OdResult insertKnot(double param);
  OdResult elevateDegree(int degree);  // up to 25
  OdResult getNurbsData(int& degree, bool& rational, bool& closed, bool& periodic, OdGePoint3dArray& controlPoints,
                        OdGeDoubleArray& knots, OdGeDoubleArray& weights, double& controlPointTolerance,
                        double& knotTolerance) const;
  OdResult setNurbsData(int degree, bool rational, bool closed, bool periodic, const OdGePoint3dArray& controlPoints,
                        const OdGeDoubleArray& knots, const OdGeDoubleArray& weights,
                        double controlPointTolerance = 1e-10, double knotTolerance = 1e-10);

  // Creates a lightweight polyline if the spline is planar, otherwise a 3D polyline, with precision + 1 chords per
  // control point.
  OdResult toPolyline(std::unique_ptr<OdDbCurve>& polyline, int precision = 10, int maxSegments = 10000) const;

  bool isClosed() const override { return closed_ || curve_.isPeriodic(); }  // coincident ends aren't enough
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult reverseCurve() override;
  OdResult getSpline(std::unique_ptr<OdDbSpline>& spline) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }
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
  struct Fit {
    OdGePoint3dArray points;
    OdGeTol tolerance;
    bool tangentsGiven = false;
    OdGeVector3d start, end;
  };
  Fit storedFit() const;
  Fit fit() const;
  OdResult setFit(const Fit& fit);
  OdResult setData(OdGeNurbsData data);

  OdGeNurbCurve3d curve_;
  double controlPointTolerance_ = 1e-10, knotTolerance_ = 1e-10;
  bool closed_ = false;
};
