// Segments, rays and unbounded lines in the plane: origin + t · vector.
#pragma once
#include "geometry/curve2d.h"

// Represents straight curves in the plane by an origin and a vector that need not have unit
// length, so the parameter counts multiples of that vector. The base class holds this state and
// the shared calculations; the derived classes supply the kind, the copy, the parameter range and
// the reversal. A segment runs from 0 to 1 and also stores its end, a ray covers one side of 0,
// and a line has no bounds.
class OdGeLinearEnt2d : public OdGeCurve2d {
 public:
  OdGeVector2d direction() const { return vector_.normal(); }
  OdGePoint2d pointOnLine() const { return origin_; }
  // The single intersection point within the bounds of both; false for parallel and overlapping lines.
  bool intersectWith(const OdGeLinearEnt2d& other, OdGePoint2d& point, const OdGeTol& tol = OdGeContext::gTol) const;

  OdGePoint2d evaluate(double t, int order, OdGeVector2d* derivs) const override;
  // Not limited to the parameter range; closestParamTo() adds the clamping.
  double paramOf(OdGePoint2d p) const override;
  double closestParamTo(OdGePoint2d p) const override;
  bool isClosed(const OdGeTol& tol = OdGeContext::gTol) const override;
  using OdGeCurve2d::length;
  double length(double t1, double t2) const override;
  // The parameters are not clamped to getInterval(), so a segment can also be extended. The result
  // has parameters of its own: cutting a segment at 0.25 and 0.75 gives one that runs from 0 to 1
  // again. Null when t2 < t1.
  OdGeCurve2dPtr trimmed(double t1, double t2) const override;
  OdGeBoundBlock2d orthoBoundBlock() const override;
  bool isEqualTo(const OdGeCurve2d& other, const OdGeTol& tol = OdGeContext::gTol) const override;
  double sweptArea(OdGePoint2d from) const override;

 protected:
  OdGeLinearEnt2d(OdGePoint2d origin, OdGeVector2d vector) : origin_(origin), vector_(vector) {}
  OdGePoint2d origin_;
  OdGeVector2d vector_;
};

class OdGeLineSeg2d : public OdGeLinearEnt2d {
 public:
  OdGeLineSeg2d() : OdGeLinearEnt2d({}, {1, 0}) {}
  OdGeLineSeg2d(OdGePoint2d start, OdGePoint2d end) : OdGeLinearEnt2d(start, end - start), end_(end) {}
  OdGeLineSeg2d& set(OdGePoint2d start, OdGePoint2d end) { return *this = {start, end}; }
  OdGePoint2d startPoint() const { return origin_; }
  OdGePoint2d endPoint() const { return end_; }
  OdGePoint2d midPoint() const { return lerp(origin_, end_, 0.5); }

  OdGeType type() const override { return OdGeType::lineSeg; }
  OdGeCurve2dPtr copy() const override { return std::make_unique<OdGeLineSeg2d>(*this); }
  OdGeInterval getInterval() const override { return {0, 1}; }
  OdGePoint2d evaluate(double t, int order, OdGeVector2d* derivs) const override;
  // Swapping the ends moves the point at t to 1 - t, whereas rays and lines move it to -t.
  OdGeLineSeg2d& reverseParam() override { return set(end_, origin_); }

 private:
  // Must match origin_ + vector_ up to rounding; this default fits the vector (1,0) of the default
  // constructor.
  OdGePoint2d end_{1, 0};
};

class OdGeRay2d : public OdGeLinearEnt2d {
 public:
  OdGeRay2d() : OdGeLinearEnt2d({}, {1, 0}) {}
  OdGeRay2d(OdGePoint2d base, OdGeVector2d direction) : OdGeLinearEnt2d(base, direction) {}
  OdGeRay2d(OdGePoint2d base, OdGePoint2d through) : OdGeLinearEnt2d(base, through - base) {}

  OdGeType type() const override { return OdGeType::ray; }
  OdGeCurve2dPtr copy() const override { return std::make_unique<OdGeRay2d>(*this); }
  OdGeInterval getInterval() const override;
  OdGeRay2d& reverseParam() override;  // afterwards the ray ends at its base point

 private:
  // False for the range t >= 0, true for t <= 0.
  bool arriving_ = false;
};

class OdGeLine2d : public OdGeLinearEnt2d {
 public:
  OdGeLine2d() : OdGeLinearEnt2d({}, {1, 0}) {}
  OdGeLine2d(OdGePoint2d point, OdGeVector2d direction) : OdGeLinearEnt2d(point, direction) {}
  OdGeLine2d(OdGePoint2d point, OdGePoint2d through) : OdGeLinearEnt2d(point, through - point) {}

  OdGeType type() const override { return OdGeType::line; }
  OdGeCurve2dPtr copy() const override { return std::make_unique<OdGeLine2d>(*this); }
  OdGeInterval getInterval() const override { return OdGeInterval(); }
  OdGeLine2d& reverseParam() override;
};
