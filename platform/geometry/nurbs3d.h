// NURBS curves in space, defined by control points or by fit points. The parameter is the knot value.
#pragma once
#include "geometry/ellipse3d.h"
#include "geometry/nurbs.h"
#include "geometry/polyline3d.h"

class OdGeNurbCurve3d : public OdGeCurve3d {
 public:
  OdGeNurbCurve3d() = default;  // no control points
  explicit OdGeNurbCurve3d(OdGeNurbsData data) : data_(std::move(data)) {}
  OdGeNurbCurve3d(int degree, const OdGeKnotVector& knots, const OdGePoint3dArray& points, bool periodic = false);
  OdGeNurbCurve3d(int degree, const OdGeKnotVector& knots, const OdGePoint3dArray& points,
                  const OdGeDoubleArray& weights, bool periodic = false);
  // Cubic spline through the points. A tangent that isn't given, or zero, makes a natural end.
  OdGeNurbCurve3d(const OdGePoint3dArray& fitPoints, const OdGeVector3d& startTan, const OdGeVector3d& endTan,
                  bool startGiven = true, bool endGiven = true, const OdGeTol& fitTol = OdGeContext::gTol);
  // Restores a curve that was stored together with its fit points.
  OdGeNurbCurve3d(OdGeNurbsData data, const OdGePoint3dArray& fitPoints, const OdGeVector3d& startTan,
                  const OdGeVector3d& endTan, const OdGeTol& fitTol)
      : data_(std::move(data)), fitPoints_(fitPoints), startTan_(startTan), endTan_(endTan), fitTol_(fitTol) {}
  // Exact conversions.
  explicit OdGeNurbCurve3d(const OdGeLineSeg3d& line);
  explicit OdGeNurbCurve3d(const OdGeEllipArc3d& ellipse);
  explicit OdGeNurbCurve3d(const OdGeCircArc3d& arc) : OdGeNurbCurve3d(OdGeEllipArc3d(arc)) {}
  // Converts any bounded curve; returns no control points if it is unbounded.
  static OdGeNurbCurve3d fromCurve(const OdGeCurve3d& curve);

  const OdGeNurbsData& data() const { return data_; }
  int degree() const { return data_.degree; }
  bool isRational() const { return data_.isRational(); }
  bool isPeriodic() const { return data_.periodic; }
  const OdGeKnotVector& knots() const { return data_.knots; }
  const OdGePoint3dArray& controlPoints() const { return data_.points; }
  const OdGeDoubleArray& weights() const { return data_.weights; }
  int numControlPoints() const { return data_.points.length(); }

  bool hasFitData() const { return !fitPoints_.empty(); }
  // False without fit data. Tangents that weren't given are returned as zero.
  bool getFitData(OdGePoint3dArray& fitPoints, OdGeTol& fitTol, bool& tangentsGiven, OdGeVector3d& startTan,
                  OdGeVector3d& endTan) const;
  bool setFitData(const OdGePoint3dArray& fitPoints, const OdGeVector3d& startTan, const OdGeVector3d& endTan,
                  const OdGeTol& fitTol = OdGeContext::gTol);
  void purgeFitData() { fitPoints_.clear(); }

  // Closes a fit curve smoothly by repeating its first point at the end; joins the ends of other curves. Both functions
  // return false if there is nothing to do.
  bool makeClosed();
  bool makeOpen();
  // Appends a curve that starts at the end of this one.
  bool joinWith(const OdGeNurbCurve3d& curve, const OdGeTol& tol = OdGeContext::gTol);
  bool insertKnot(double t, int times = 1);
  bool elevateDegree(int degree);

  OdGeType type() const override { return OdGeType::nurbCurve; }
  OdGeCurve3dPtr copy() const override { return std::make_unique<OdGeNurbCurve3d>(*this); }
  OdGeInterval getInterval() const override { return data_.interval(); }
  OdGePoint3d evaluate(double t, int order, OdGeVector3d* derivs) const override;
  double paramOf(const OdGePoint3d& p, const OdGeTol& tol = OdGeContext::gTol) const override;
  double closestParamTo(const OdGePoint3d& p) const override;
  using OdGeCurve3d::length;
  double length(double t1, double t2, const OdGeTol& tol = OdGeContext::gTol) const override;
  double paramAtLength(double t, double distance, const OdGeTol& tol = OdGeContext::gTol) const override;
  OdGeNurbCurve3d& reverseParam() override;
  OdGeCurve3dPtr transformed(const OdGeMatrix3d& m) const override;
  OdGeCurve3dPtr trimmed(double t1, double t2) const override;
  OdGeExtents3d extents() const override;
  void addSpanningPoints(OdGePoint3dArray& points) const override;
  bool getTrimmedOffset(double distance, const OdGeVector3d& normal, OdArray<OdGeCurve3dPtr>& curves,
                        OdGeOffsetCorner corner = OdGeOffsetCorner::extend,
                        const OdGeTol& tol = OdGeContext::gTol) const override;  // approximated by NURBS curves

 private:
  OdGeNurbsData data_;
  OdGePoint3dArray fitPoints_;
  OdGeVector3d startTan_, endTan_;
  OdGeTol fitTol_;
};
