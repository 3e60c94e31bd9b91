// NURBS curves in the plane.
#pragma once
#include "geometry/curve2d.h"
#include "geometry/nurbs.h"

class OdGeNurbCurve2d : public OdGeCurve2d {
 public:
  OdGeNurbCurve2d() = default;  // no control points
  explicit OdGeNurbCurve2d(OdGeNurbsData data) : data_(std::move(data)) {}
  OdGeNurbCurve2d(int degree, const OdGeKnotVector& knots, const OdGePoint2dArray& points, bool periodic = false);
  OdGeNurbCurve2d(int degree, const OdGeKnotVector& knots, const OdGePoint2dArray& points,
                  const OdGeDoubleArray& weights, bool periodic = false);

  const OdGeNurbsData& data() const { return data_; }
  int degree() const { return data_.degree; }
  bool isRational() const { return data_.isRational(); }
  bool isPeriodic() const { return data_.periodic; }
  const OdGeKnotVector& knots() const { return data_.knots; }
  const OdGeDoubleArray& weights() const { return data_.weights; }
  int numControlPoints() const { return data_.points.length(); }

  OdGeType type() const override { return OdGeType::nurbCurve; }
  OdGeCurve2dPtr copy() const override { return std::make_unique<OdGeNurbCurve2d>(*this); }
  OdGeInterval getInterval() const override { return data_.interval(); }
  OdGePoint2d evaluate(double t, int order, OdGeVector2d* derivs) const override;
  double paramOf(OdGePoint2d p) const override { return closestParamTo(p); }
  double closestParamTo(OdGePoint2d p) const override;
  OdGeNurbCurve2d& reverseParam() override;
  OdGeCurve2dPtr trimmed(double t1, double t2) const override;
  OdGeBoundBlock2d orthoBoundBlock() const override;
  bool isEqualTo(const OdGeCurve2d& other, const OdGeTol& tol = OdGeContext::gTol) const override;
  double sweptArea(OdGePoint2d from) const override;

 private:
  OdGeNurbsData data_;
};
