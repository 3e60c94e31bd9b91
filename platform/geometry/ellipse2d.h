// Elliptic arcs in the plane: centre + major · cos t + minor · sin t.
#pragma once
#include "geometry/curve2d.h"

class OdGeEllipArc2d : public OdGeCurve2d {
 public:
  OdGeEllipArc2d() = default;
  // Only the directions of the axes matter. A minor axis to the right of the major one makes the arc clockwise.
  OdGeEllipArc2d(OdGePoint2d center, OdGeVector2d majorAxis, OdGeVector2d minorAxis, double majorRadius,
                 double minorRadius, double startAng = 0, double endAng = Oda2PI);

  OdGePoint2d center() const { return center_; }
  OdGeVector2d majorAxis() const { return majorAxis_; }  // unit vector
  OdGeVector2d minorAxis() const { return minorAxis_; }
  double majorRadius() const { return majorRadius_; }
  double minorRadius() const { return minorRadius_; }
  double startAng() const { return startAng_; }
  double endAng() const { return endAng_; }
  bool isClockWise() const { return majorAxis_.crossProduct(minorAxis_) < 0; }
  OdGeEllipArc2d& setAngles(double startAng, double endAng);

  OdGeType type() const override { return OdGeType::ellipArc; }
  OdGeCurve2dPtr copy() const override { return std::make_unique<OdGeEllipArc2d>(*this); }
  OdGeInterval getInterval() const override { return {startAng_, endAng_}; }
  OdGePoint2d evaluate(double t, int order, OdGeVector2d* derivs) const override;
  double paramOf(OdGePoint2d p) const override;
  double closestParamTo(OdGePoint2d p) const override;
  bool isClosed(const OdGeTol& tol = OdGeContext::gTol) const override;
  OdGeEllipArc2d& reverseParam() override;
  OdGeCurve2dPtr trimmed(double t1, double t2) const override;
  OdGeBoundBlock2d orthoBoundBlock() const override;
  bool isEqualTo(const OdGeCurve2d& other, const OdGeTol& tol = OdGeContext::gTol) const override;
  double sweptArea(OdGePoint2d from) const override;

 private:
  OdGePoint2d center_;
  OdGeVector2d majorAxis_{1, 0}, minorAxis_{0, 1};
  double majorRadius_ = 1, minorRadius_ = 1, startAng_ = 0, endAng_ = Oda2PI;
};
