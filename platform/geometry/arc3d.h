// Circles and circular arcs: counter-clockwise about the normal, the parameter is the angle from the reference vector.
#pragma once
#include "geometry/linear3d.h"

class OdGeCircArc3d : public OdGeCurve3d {
 public:
  OdGeCircArc3d() = default;  // the unit circle
  // A full circle that starts at the X axis of the arbitrary-axis rule, like circle entities with this normal.
  OdGeCircArc3d(const OdGePoint3d& center, const OdGeVector3d& normal, double radius);
  OdGeCircArc3d(const OdGePoint3d& center, const OdGeVector3d& normal, const OdGeVector3d& refVec, double radius,
                double startAng, double endAng);
  // Through three points; stays the unit circle when they give none.
  OdGeCircArc3d(const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3) { set(p1, p2, p3); }
  // An arc from start to end with the bulge tan(angle / 4), positive if counter-clockwise about `normal`. For a
  // negative bulge the arc's own normal is reversed. The bulge must not be zero.
  static OdGeCircArc3d fromBulge(const OdGePoint3d& start, const OdGePoint3d& end, double bulge,
                                 const OdGeVector3d& normal);

  // Both set() functions leave the arc unchanged when they return false.
  // This one is false for coincident or collinear points.
  bool set(const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3);
  // The circle of this radius that touches both curves (unbounded lines, full circles or ellipses). Of several
  // solutions takes the one whose points of tangency are nearest to the parameters t1 and t2; these return the actual
  // ones.
  bool set(const OdGeCurve3d& curve1, const OdGeCurve3d& curve2, double radius, double& t1, double& t2);

  const OdGePoint3d& center() const { return center_; }
  const OdGeVector3d& normal() const { return normal_; }
  const OdGeVector3d& refVec() const { return refVec_; }
  double radius() const { return radius_; }
  double startAng() const { return startAng_; }
  double endAng() const { return endAng_; }
  OdGePoint3d startPoint() const { return evalPoint(startAng_); }
  OdGePoint3d endPoint() const { return evalPoint(endAng_); }
  OdGePlane plane() const { return {center_, refVec_, normal_.crossProduct(refVec_)}; }
  OdGeCircArc3d& setCenter(const OdGePoint3d& center) {
    center_ = center;
    return *this;
  }
  OdGeCircArc3d& setRadius(double radius) {
    radius_ = radius;
    return *this;
  }
  OdGeCircArc3d& setAngles(double startAng, double endAng);  // adds a turn to an end that isn't after the start

  bool isInside(const OdGePoint3d& p, const OdGeTol& tol = OdGeContext::gTol) const;  // tests against the full circle
  // The tangent line at a point of the arc, in the direction of travel; false when the point is not on it.
  bool tangent(const OdGePoint3d& p, OdGeLine3d& line, const OdGeTol& tol = OdGeContext::gTol) const;
  // Intersection points within the bounds of both curves; a tangent point counts once.
  bool intersectWith(const OdGeLinearEnt3d& line, int& count, OdGePoint3d& p1, OdGePoint3d& p2,
                     const OdGeTol& tol = OdGeContext::gTol) const;
  bool intersectWith(const OdGeCircArc3d& arc, int& count, OdGePoint3d& p1, OdGePoint3d& p2,
                     const OdGeTol& tol = OdGeContext::gTol) const;

  OdGeType type() const override { return OdGeType::circArc; }
  OdGeCurve3dPtr copy() const override { return std::make_unique<OdGeCircArc3d>(*this); }
  OdGeInterval getInterval() const override { return {startAng_, endAng_}; }
  OdGePoint3d evaluate(double t, int order, OdGeVector3d* derivs) const override;
  double paramOf(const OdGePoint3d& p, const OdGeTol& tol = OdGeContext::gTol) const override;
  double closestParamTo(const OdGePoint3d& p) const override;
  bool isClosed(const OdGeTol& tol = OdGeContext::gTol) const override;
  using OdGeCurve3d::length;
  double length(double t1, double t2, const OdGeTol& tol = OdGeContext::gTol) const override;
  double paramAtLength(double t, double distance, const OdGeTol& tol = OdGeContext::gTol) const override;
  OdGeCircArc3d& reverseParam() override;
  OdGeCurve3dPtr transformed(const OdGeMatrix3d& m) const override;
  OdGeCurve3dPtr trimmed(double t1, double t2) const override;
  OdGeExtents3d extents() const override;
  bool isPlanar(OdGePlane& plane, const OdGeTol& tol = OdGeContext::gTol) const override;
  bool getTrimmedOffset(double distance, const OdGeVector3d& normal, OdArray<OdGeCurve3dPtr>& curves,
                        OdGeOffsetCorner corner = OdGeOffsetCorner::extend,
                        const OdGeTol& tol = OdGeContext::gTol) const override;

 private:
  OdGePoint3d center_;
  OdGeVector3d normal_{0, 0, 1}, refVec_{1, 0, 0};
  double radius_ = 1, startAng_ = 0, endAng_ = Oda2PI;
};
