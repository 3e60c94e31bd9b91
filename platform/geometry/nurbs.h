// What NURBS curves of the plane and of space have in common: the definition and everything computed from it.
// Points of the plane have z = 0.
#pragma once
#include "geometry/interval.h"
#include "geometry/point.h"

// Knots in ascending order; those closer than the tolerance count as one.
class OdGeKnotVector : public OdGeDoubleArray {
 public:
  explicit OdGeKnotVector(double tol = 1e-9) : tol_(tol) {}
  OdGeKnotVector(OdGeDoubleArray knots, double tol = 1e-9) : OdGeDoubleArray(std::move(knots)), tol_(tol) {}
  double tolerance() const { return tol_; }
  OdGeDoubleArray distinct() const;
  int multiplicityAt(double t) const;

 private:
  double tol_;
};

struct OdGeNurbsData {
  int degree = 3;
  OdGeKnotVector knots;  // points + degree + 1
  OdGePoint3dArray points;
  OdGeDoubleArray weights;  // empty when not rational
  bool periodic = false;

  bool isRational() const { return !weights.empty(); }
  bool isValid() const;
  OdGeInterval interval() const;
  OdGePoint3d evaluate(double t, int order, OdGeVector3d* derivs) const;
  double closestParamTo(const OdGePoint3d& p) const;
  double length(double t1, double t2, double tol) const;

  // None of these changes the shape.
  bool insertKnot(double t, int times = 1);  // false outside the interval or when the curve would come apart
  bool elevateDegree(int degree);            // false when lower than it is, or above 25
  void reverse();
  void clamp();                              // full knots at both ends; no longer periodic
  void scaleInterval(double lo, double hi);  // the parameter runs from lo to hi
  bool append(OdGeNurbsData other);  // one that starts where this one ends; raises the degrees to the higher one
  OdGeNurbsData piece(double t1, double t2) const;

  static OdGeNurbsData fromLine(const OdGePoint3d& start, const OdGePoint3d& end);
  // Exact: centre + cos t · major + sin t · minor, axes with their lengths.
  static OdGeNurbsData fromEllipse(const OdGePoint3d& center, const OdGeVector3d& major, const OdGeVector3d& minor,
                                   double startAng, double endAng);
  // The cubic through the points, by chord length. A zero tangent is a natural end. With `closed` the last point
  // repeats the first and the curve goes on smoothly there; the tangents don't matter then.
  static OdGeNurbsData throughPoints(const OdGePoint3dArray& points, const OdGeVector3d& startTan,
                                     const OdGeVector3d& endTan, bool closed = false);
};
