// Segments, rays and unbounded lines in space: origin + t · vector. The start is at t = 0, the end of a segment at t =
// 1.
#pragma once
#include "geometry/curve3d.h"

// Represents straight curves in space by an origin and a vector of any length. The base class
// keeps both and implements the shared queries, which ask the derived class for its kind and
// parameter range. A segment covers 0 to 1 and stores its end as well, a ray covers one side of 0,
// and a line is unbounded. The set() methods build a new object and assign it over the old one, so
// constructors are the one place where the fields are derived from points.
class OdGeLine3d;

class OdGeLinearEnt3d : public OdGeCurve3d {
 public:
  OdGeVector3d direction() const;  // unit vector; zero for a segment without length
  const OdGePoint3d& pointOnLine() const { return origin_; }
  OdGeLine3d getLine() const;  // the unbounded line, with the same parameters

  bool isParallelTo(const OdGeLinearEnt3d& other, const OdGeTol& tol = OdGeContext::gTol) const;
  bool isPerpendicularTo(const OdGeLinearEnt3d& other, const OdGeTol& tol = OdGeContext::gTol) const;
  // Looks at the unbounded lines, so the curves themselves may be apart.
  bool isColinearTo(const OdGeLinearEnt3d& other, const OdGeTol& tol = OdGeContext::gTol) const;
  using OdGeCurve3d::isOn;
  // Whether the plane contains the whole line.
  bool isOn(const OdGePlane& plane, const OdGeTol& tol = OdGeContext::gTol) const;
  // The single intersection point within the bounds of both; false for parallel, skew and overlapping lines.
  bool intersectWith(const OdGeLinearEnt3d& other, OdGePoint3d& point, const OdGeTol& tol = OdGeContext::gTol) const;

  OdGePoint3d evaluate(double t, int order, OdGeVector3d* derivs) const override;
  // May lie outside the parameter range, and is 0 for a segment without length. The tolerance has
  // no effect.
  double paramOf(const OdGePoint3d& p, const OdGeTol& tol = OdGeContext::gTol) const override;
  double closestParamTo(const OdGePoint3d& p) const override;
  bool isClosed(const OdGeTol& tol = OdGeContext::gTol) const override;
  using OdGeCurve3d::length;
  double length(double t1, double t2, const OdGeTol& tol = OdGeContext::gTol) const override;
  // A negative distance goes back along the curve. The result is clamped to the range, but a
  // segment without length returns t as it came.
  double paramAtLength(double t, double distance, const OdGeTol& tol = OdGeContext::gTol) const override;
  // Null when the matrix reduces the vector to practically nothing, so check the result before
  // use.
  OdGeCurve3dPtr transformed(const OdGeMatrix3d& m) const override;
  // Accepts infinite parameters: two finite ones give a segment, one gives a ray, none gives a
  // line. Null when t2 < t1.
  OdGeCurve3dPtr trimmed(double t1, double t2) const override;
  OdGeExtents3d extents() const override;
  bool isPlanar(OdGePlane& plane, const OdGeTol& tol = OdGeContext::gTol) const override;
  // Appends two points to the array, unlike getSamplePoints(), which replaces its contents.
  void addSpanningPoints(OdGePoint3dArray& points) const override;
  using OdGeCurve3d::getSamplePoints;
  void getSamplePoints(double lo, double hi, double eps, OdGePoint3dArray& points,
                       OdGeDoubleArray* params = nullptr) const override;
  // Appends one moved copy, or returns false and adds nothing when the normal is parallel to the
  // curve. The corner style has no effect, as a straight curve has no corners.
  bool getTrimmedOffset(double distance, const OdGeVector3d& normal, OdArray<OdGeCurve3dPtr>& curves,
                        OdGeOffsetCorner corner = OdGeOffsetCorner::extend,
                        const OdGeTol& tol = OdGeContext::gTol) const override;

 protected:
  OdGeLinearEnt3d(const OdGePoint3d& origin, const OdGeVector3d& vector) : origin_(origin), vector_(vector) {}
  OdGePoint3d origin_;
  // Not normalised: its length is the distance covered by one unit of t, which length() multiplies
  // by and paramAtLength() divides by.
  OdGeVector3d vector_;
};

class OdGeLineSeg3d : public OdGeLinearEnt3d {
 public:
  OdGeLineSeg3d() : OdGeLinearEnt3d({}, {1, 0, 0}) {}
  OdGeLineSeg3d(const OdGePoint3d& start, const OdGePoint3d& end) : OdGeLinearEnt3d(start, end - start), end_(end) {}
  // Delegates to the two-point constructor so that end_ is set along with the vector.
  OdGeLineSeg3d(const OdGePoint3d& start, const OdGeVector3d& vector) : OdGeLineSeg3d(start, start + vector) {}
  // The new segment is complete before it is assigned, so the arguments may refer to this
  // segment's own points, as in reverseParam().
  OdGeLineSeg3d& set(const OdGePoint3d& start, const OdGePoint3d& end) { return *this = {start, end}; }
  OdGeLineSeg3d& set(const OdGePoint3d& start, const OdGeVector3d& vector) { return *this = {start, vector}; }
  const OdGePoint3d& startPoint() const { return origin_; }
  const OdGePoint3d& endPoint() const { return end_; }
  OdGePoint3d midPoint() const { return lerp(origin_, end_, 0.5); }

  OdGeType type() const override { return OdGeType::lineSeg; }
  OdGeCurve3dPtr copy() const override { return std::make_unique<OdGeLineSeg3d>(*this); }
  OdGeInterval getInterval() const override { return {0, 1}; }
  OdGePoint3d evaluate(double t, int order, OdGeVector3d* derivs) const override;
  // The point at t moves to 1 - t, for example from 0.25 to 0.75.
  OdGeLineSeg3d& reverseParam() override { return set(end_, OdGePoint3d(origin_)); }

 private:
  OdGePoint3d end_{1, 0, 0};  // stored, since start + vector may differ by a rounding error
};

class OdGeRay3d : public OdGeLinearEnt3d {
 public:
  OdGeRay3d() : OdGeLinearEnt3d({}, {1, 0, 0}) {}
  OdGeRay3d(const OdGePoint3d& base, const OdGeVector3d& direction) : OdGeLinearEnt3d(base, direction) {}
  OdGeRay3d(const OdGePoint3d& base, const OdGePoint3d& through) : OdGeLinearEnt3d(base, through - base) {}
  OdGeRay3d& set(const OdGePoint3d& base, const OdGeVector3d& direction) { return *this = {base, direction}; }
  OdGeRay3d& set(const OdGePoint3d& base, const OdGePoint3d& through) { return *this = {base, through}; }

  OdGeType type() const override { return OdGeType::ray; }
  OdGeCurve3dPtr copy() const override { return std::make_unique<OdGeRay3d>(*this); }
  OdGeInterval getInterval() const override;
  OdGeRay3d& reverseParam() override;  // afterwards the ray ends at its base point

 private:
  // Selects the side of the base that getInterval() reports: t >= 0 when false, t <= 0 when true.
  // reverseParam() flips it together with the vector.
  bool arriving_ = false;
};

class OdGeLine3d : public OdGeLinearEnt3d {
 public:
  OdGeLine3d() : OdGeLinearEnt3d({}, {1, 0, 0}) {}
  OdGeLine3d(const OdGePoint3d& point, const OdGeVector3d& direction) : OdGeLinearEnt3d(point, direction) {}
  OdGeLine3d(const OdGePoint3d& point, const OdGePoint3d& through) : OdGeLinearEnt3d(point, through - point) {}
  OdGeLine3d& set(const OdGePoint3d& point, const OdGeVector3d& direction) { return *this = {point, direction}; }
  OdGeLine3d& set(const OdGePoint3d& point, const OdGePoint3d& through) { return *this = {point, through}; }

  OdGeType type() const override { return OdGeType::line; }
  OdGeCurve3dPtr copy() const override { return std::make_unique<OdGeLine3d>(*this); }
  // With infinite bounds clamp() changes nothing, so closestParamTo() equals paramOf() on a line.
  OdGeInterval getInterval() const override { return OdGeInterval(); }
  // The origin stays at t = 0 and other points change the sign of their parameter.
  OdGeLine3d& reverseParam() override;
};
