// A 2D curve in a form that is independent of its class, for the intersection algorithms: a line, an ellipse given by
// two conjugate vectors, or NURBS data. Parameters are those of the original curve.
#pragma once
#include <functional>

#include "geometry/intersect2d.h"
#include "geometry/nurbs.h"

struct PlanarShape {
  enum Kind { line, conic, nurbs } kind = line;
  OdGePoint2d origin;  // start (t = 0) of a line, centre of a conic
  OdGeVector2d u, v;   // line: origin + u·t; conic: origin + u·cos t + v·sin t
  double lo = 0, hi = 1;
  bool closed = false;  // a full turn, so lo and hi are no ends
  bool circular = false;
  const OdGeNurbsData* data = nullptr;  // in the XY plane; not owned
  OdGePoint2d ends[2];                  // valid if lo and hi are finite

  static PlanarShape fromLine(OdGePoint2d origin, OdGeVector2d vector, double lo, double hi);
  static PlanarShape fromConic(OdGePoint2d center, OdGeVector2d u, OdGeVector2d v, double lo, double hi);
  static PlanarShape fromNurbs(const OdGeNurbsData& data);
  static PlanarShape of(const OdGeCurve2d& curve);

  bool hasEnd(int i) const { return !closed && std::isfinite(i == 0 ? lo : hi); }
  double endParam(int i) const { return i == 0 ? lo : hi; }
  OdGePoint2d evaluate(double t, OdGeVector2d* derivs = nullptr, int order = 0) const;
  double paramOf(OdGePoint2d p) const;    // on the unbounded curve
  double closestTo(OdGePoint2d p) const;  // within the bounds
  // Clamps a parameter into the bounds if it is outside by no more than `slack`, a length. Snaps to an end that is that
  // near. False if it is further outside.
  bool admit(double& t, double slack) const;
  double largestCoordinate() const;
};

// Called repeatedly during long searches, with the number of intersections found so far. It may throw to cancel.
using MeetingsSoFar = std::function<void(size_t)>;

// Intersects two different shapes. Results are unsorted, with t1 on a.
void meet(const PlanarShape& a, const PlanarShape& b, double tol, OdArray<OdGeMeeting2d>& found, bool& overlap,
          const MeetingsSoFar& tell = {});
// Like meet(), but computes each pair in a fixed order: results are bitwise equal whichever shape comes first.
void meetInOrder(const PlanarShape& a, const PlanarShape& b, double tol, OdArray<OdGeMeeting2d>& found, bool& overlap,
                 const MeetingsSoFar& tell = {});
// The subdivision algorithm that meet() uses for ellipses and NURBS curves.
void meetFreeform(const PlanarShape& a, const PlanarShape& b, double tol, OdArray<OdGeMeeting2d>& found, bool& overlap,
                  const MeetingsSoFar& tell = {});
// Self-intersections of a NURBS curve. Each is listed twice, as is the start of a closed curve.
void meetItself(const PlanarShape& a, double tol, OdArray<OdGeMeeting2d>& found, const MeetingsSoFar& tell = {});
// The tolerance, widened to the rounding error of these coordinates.
double roundingTolerance(double tol, const PlanarShape& a, const PlanarShape& b);
void sortMeetings(OdArray<OdGeMeeting2d>& found);
