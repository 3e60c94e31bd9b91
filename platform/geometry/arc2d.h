// Circular arcs in the plane. Angles increase in the direction of travel: a clockwise arc measures them clockwise from
// its reference vector.
#pragma once
#include "geometry/curve2d.h"

// One polyline segment: a line segment if the bulge is almost zero, else an arc.
OdGeCurve2dPtr pieceOfPolyline(OdGePoint2d from, OdGePoint2d to, double bulge);

class OdGeCircArc2d : public OdGeCurve2d {
 public:
  OdGeCircArc2d() = default;  // the unit circle
  OdGeCircArc2d(OdGePoint2d center, double radius) : center_(center), radius_(radius) {}
  OdGeCircArc2d(OdGePoint2d center, double radius, double startAng, double endAng, OdGeVector2d refVec = {1, 0},
                bool clockwise = false);
  // From p to q; the bulge is tan(angle / 4), positive counter-clockwise.
  OdGeCircArc2d(OdGePoint2d p, OdGePoint2d q, double bulge);
  OdGeCircArc2d(OdGePoint2d start, OdGePoint2d onArc, OdGePoint2d end) { set(start, onArc, end); }
  bool set(OdGePoint2d start, OdGePoint2d onArc, OdGePoint2d end);  // false, and no change, for collinear points

  OdGePoint2d center() const { return center_; }
  double radius() const { return radius_; }
  double startAng() const { return startAng_; }
  double endAng() const { return endAng_; }  // greater than startAng, also for clockwise arcs
  OdGeVector2d refVec() const { return refVec_; }
  bool isClockWise() const { return clockwise_; }
  double bulge() const;  // tan(angle / 4), negative for a clockwise arc
  OdGePoint2d startPoint() const { return evalPoint(startAng_); }
  OdGePoint2d endPoint() const { return evalPoint(endAng_); }
  OdGeCircArc2d& setAngles(double startAng, double endAng);

  OdGeType type() const override { return OdGeType::circArc; }
  OdGeCurve2dPtr copy() const override { return std::make_unique<OdGeCircArc2d>(*this); }
  OdGeInterval getInterval() const override { return {startAng_, endAng_}; }
  OdGePoint2d evaluate(double t, int order, OdGeVector2d* derivs) const override;
  double paramOf(OdGePoint2d p) const override;
  double closestParamTo(OdGePoint2d p) const override;
  bool isClosed(const OdGeTol& tol = OdGeContext::gTol) const override;
  using OdGeCurve2d::length;
  double length(double t1, double t2) const override;
  OdGeCircArc2d& reverseParam() override;
  OdGeCurve2dPtr trimmed(double t1, double t2) const override;
  OdGeBoundBlock2d orthoBoundBlock() const override;
  bool isEqualTo(const OdGeCurve2d& other, const OdGeTol& tol = OdGeContext::gTol) const override;
  double sweptArea(OdGePoint2d from) const override;

 private:
  OdGePoint2d center_;
  double radius_ = 1, startAng_ = 0, endAng_ = Oda2PI;
  OdGeVector2d refVec_{1, 0};
  bool clockwise_ = false;
};
