// Definition and algorithms of NURBS curves, shared by the classes for the plane and for space. Points in the plane
// have z = 0.
#pragma once
#include "geometry/interval.h"
#include "geometry/point.h"

// Knots in ascending order; knots closer than the tolerance count as one.
class OdGeKnotVector : public OdGeDoubleArray {
 public:
  OdGeKnotVector() = default;
  explicit OdGeKnotVector(double tol) : tol_(tol) {}
  OdGeKnotVector(OdGeDoubleArray knots, double tol = 1e-9) : OdGeDoubleArray(std::move(knots)), tol_(tol) {}
  double tolerance() const { return tol_; }
  OdGeDoubleArray distinct() const;
  int multiplicityAt(double t) const;

 private:
  double tol_ = 1e-9;
};

class OdGeMatrix3d;
struct Bezier;

struct OdGeNurbsData {
  static constexpr int kMaxDegree = 25;
  int degree = 3;
  OdGeKnotVector knots;  // size: points + degree + 1
  OdGePoint3dArray points;
  OdGeDoubleArray weights;  // empty if not rational
  bool periodic = false;

  bool isRational() const { return !weights.empty(); }
  bool isValid() const;  // functions can be called on invalid curves: they return the first point or nothing
  OdGeInterval interval() const;
  OdGePoint3d evaluate(double t, int order, OdGeVector3d* derivs) const;  // at most 2 derivatives
  // Evaluates the polynomial of one span, also at its ends and outside of it.
  OdGePoint3d evaluateSpan(int span, double t, int order, OdGeVector3d* derivs) const;
  double closestParamTo(const OdGePoint3d& p) const;
  // Searches only the span that contains the parameter `at`, and only points nearer than `within`.
  std::optional<double> closestParamOnSpan(const OdGePoint3d& p, double at, double within) const;
  // Infinite if the curve passes infinity because its weights have both signs.
  double length(double t1, double t2, double tol) const;
  OdGeExtents3d extents() const;
  std::vector<Bezier> beziers() const;  // one for each non-empty knot span
  // The piece between the knots span and span + 1; false if they are equal.
  bool bezierOf(int span, Bezier& piece) const;

  // These functions don't change the shape.
  bool insertKnot(double t, int times = 1);         // false outside the interval, or if the curve would be disconnected
  bool elevateDegree(int newDegree);                // false if lower than the current degree or above kMaxDegree
  void reverse();                                   // keeps the interval
  OdGeNurbsData piece(double t1, double t2) const;  // a part of the curve, with clamped ends
  void clamp();                                     // makes the ends clamped: full knot multiplicity at both

  void transformBy(const OdGeMatrix3d& m);
  // Appends a curve that starts at the end of this one. The result has the higher of both degrees.
  bool append(OdGeNurbsData next, const OdGeTol& tol = OdGeContext::gTol);

  static OdGeNurbsData fromLine(const OdGePoint3d& start, const OdGePoint3d& end);
  // Exact ellipse: centre + major · cos + minor · sin. Knots are angles, but between them the parameter isn't the
  // angle.
  static OdGeNurbsData fromEllipse(const OdGePoint3d& center, const OdGeVector3d& major, const OdGeVector3d& minor,
                                   double startAng, double endAng);
  // Cubic spline through the points, parametrised by chord length. Only the directions of the tangents matter; a zero
  // tangent makes a natural end. With a tolerance, the curve may miss the inner points by that much in order to bend
  // less.
  static OdGeNurbsData throughPoints(const OdGePoint3dArray& points, const OdGeVector3d& startTan,
                                     const OdGeVector3d& endTan, double tolerance = 0);
  // Cubic spline through the points at these ascending parameters. A zero derivative makes a natural end.
  static OdGeNurbsData interpolate(const OdGePoint3dArray& points, const OdGeDoubleArray& params,
                                   const OdGeVector3d& startDeriv, const OdGeVector3d& endDeriv);

 private:
  bool hasSpans() const;  // like isValid(), but without checking every knot
  int spanAt(double t) const;
  OdGeNurbsData onKnots(const OdGeDoubleArray& newKnots, int newDegree) const;
};
