// Base class of all curves in the plane.
#pragma once
#include <memory>

#include "geometry/curve_type.h"
#include "geometry/interval.h"
#include "geometry/point.h"

struct OdGeBoundBlock2d : OdGeExtents2d {
  OdGeBoundBlock2d() = default;
  OdGeBoundBlock2d(OdGePoint2d p, OdGePoint2d q) {
    addPoint(p);
    addPoint(q);
  }
  bool isDisjoint(const OdGeBoundBlock2d& other) const {
    return minPoint.x > other.maxPoint.x || maxPoint.x < other.minPoint.x || minPoint.y > other.maxPoint.y ||
           maxPoint.y < other.minPoint.y;
  }
  bool contains(OdGePoint2d p) const {
    return p.x >= minPoint.x && p.x <= maxPoint.x && p.y >= minPoint.y && p.y <= maxPoint.y;
  }
};

class OdGeCurve2d;
using OdGeCurve2dPtr = std::unique_ptr<OdGeCurve2d>;

class OdGeCurve2d {
 public:
  virtual ~OdGeCurve2d() = default;
  virtual OdGeType type() const = 0;
  bool isKindOf(OdGeType family) const;
  virtual OdGeCurve2dPtr copy() const = 0;

  virtual OdGeInterval getInterval() const = 0;
  // The point and, when derivs is not null, the first `order` (at most 2) derivatives.
  virtual OdGePoint2d evaluate(double t, int order, OdGeVector2d* derivs) const = 0;
  OdGePoint2d evalPoint(double t) const { return evaluate(t, 0, nullptr); }
  OdGeVector2d firstDeriv(double t) const;
  virtual double paramOf(OdGePoint2d p) const = 0;         // parameter of the nearest point on the unbounded curve
  virtual double closestParamTo(OdGePoint2d p) const = 0;  // parameter of the nearest point within the bounds
  OdGePoint2d closestPointTo(OdGePoint2d p) const { return evalPoint(closestParamTo(p)); }
  double distanceTo(OdGePoint2d p) const { return closestPointTo(p).distanceTo(p); }
  bool isOn(OdGePoint2d p, const OdGeTol& tol = OdGeContext::gTol) const { return closestPointTo(p).isEqualTo(p, tol); }

  bool hasStartPoint(OdGePoint2d& p) const;
  bool hasEndPoint(OdGePoint2d& p) const;
  virtual bool isClosed(const OdGeTol& tol = OdGeContext::gTol) const;
  virtual double length(double t1, double t2) const;
  double length() const;  // negative when unbounded

  virtual OdGeCurve2d& reverseParam() = 0;
  virtual OdGeCurve2dPtr trimmed(double t1, double t2) const = 0;  // the piece between two parameters
  virtual OdGeBoundBlock2d orthoBoundBlock() const = 0;            // tight; only the base point if unbounded
  // Whether both curves have the same type, shape and direction.
  virtual bool isEqualTo(const OdGeCurve2d& other, const OdGeTol& tol = OdGeContext::gTol) const = 0;
  bool operator==(const OdGeCurve2d& other) const { return isEqualTo(other); }
  // Signed area swept by the line from a fixed point, positive if counter-clockwise. The sum over a closed loop is the
  // area that it encloses.
  virtual double sweptArea(OdGePoint2d from) const = 0;
  void getSamplePoints(int n, OdGePoint2dArray& points) const;  // evenly spaced in the parameter, both ends included
  void getSamplePoints(double eps, OdGePoint2dArray& points) const;  // polyline within eps of the curve

 protected:
  OdGeCurve2d() = default;
  OdGeCurve2d(const OdGeCurve2d&) = default;
  OdGeCurve2d& operator=(const OdGeCurve2d&) = default;
};
