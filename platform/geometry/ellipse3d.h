// Ellipses and elliptic arcs; the parameter t gives centre + major · cos t + minor · sin t.
#pragma once
#include "geometry/arc3d.h"

class OdGeEllipArc3d : public OdGeCurve3d {
 public:
  OdGeEllipArc3d() = default;
  // Only the directions of the axes matter. The minor axis may be on either side of the major one.
  OdGeEllipArc3d(const OdGePoint3d& center, const OdGeVector3d& majorAxis, const OdGeVector3d& minorAxis,
                 double majorRadius, double minorRadius, double startAng = 0, double endAng = Oda2PI);
  explicit OdGeEllipArc3d(const OdGeCircArc3d& arc);

  const OdGePoint3d& center() const { return center_; }
  const OdGeVector3d& majorAxis() const { return majorAxis_; }  // unit vector
  const OdGeVector3d& minorAxis() const { return minorAxis_; }
  OdGeVector3d normal() const { return majorAxis_.crossProduct(minorAxis_); }
  double majorRadius() const { return majorRadius_; }
  double minorRadius() const { return minorRadius_; }
  double startAng() const { return startAng_; }
  double endAng() const { return endAng_; }
  OdGePlane plane() const { return {center_, majorAxis_, minorAxis_}; }
  OdGeEllipArc3d& setAngles(double startAng, double endAng);  // adds a turn to an end that isn't after the start
  bool isCircular(const OdGeTol& tol = OdGeContext::gTol) const;

  bool isInside(const OdGePoint3d& p, const OdGeTol& tol = OdGeContext::gTol) const;  // tests against the full ellipse
  bool intersectWith(const OdGeLinearEnt3d& line, int& count, OdGePoint3d& p1, OdGePoint3d& p2,
                     const OdGeTol& tol = OdGeContext::gTol) const;

  OdGeType type() const override { return OdGeType::ellipArc; }
  OdGeCurve3dPtr copy() const override { return std::make_unique<OdGeEllipArc3d>(*this); }
  OdGeInterval getInterval() const override { return {startAng_, endAng_}; }
  OdGePoint3d evaluate(double t, int order, OdGeVector3d* derivs) const override;
  double paramOf(const OdGePoint3d& p, const OdGeTol& tol = OdGeContext::gTol) const override;
  double closestParamTo(const OdGePoint3d& p) const override;
  bool isClosed(const OdGeTol& tol = OdGeContext::gTol) const override;
  OdGeEllipArc3d& reverseParam() override;
  OdGeCurve3dPtr transformed(const OdGeMatrix3d& m) const override;
  OdGeCurve3dPtr trimmed(double t1, double t2) const override;
  OdGeExtents3d extents() const override;
  bool isPlanar(OdGePlane& plane, const OdGeTol& tol = OdGeContext::gTol) const override;
  bool getTrimmedOffset(double distance, const OdGeVector3d& normal, OdArray<OdGeCurve3dPtr>& curves,
                        OdGeOffsetCorner corner = OdGeOffsetCorner::extend,
                        const OdGeTol& tol = OdGeContext::gTol) const override;  // approximated by NURBS curves

 private:
  OdGePoint3d center_;
  OdGeVector3d majorAxis_{1, 0, 0}, minorAxis_{0, 1, 0};
  double majorRadius_ = 1, minorRadius_ = 1, startAng_ = 0, endAng_ = Oda2PI;
};
