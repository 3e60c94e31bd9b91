// A curve of the plane as the intersection routines see it, whatever class it came from: a line, an ellipse given by
// any two conjugate vectors, or NURBS data. It keeps the parameter of its curve.
#pragma once
#include <functional>

#include "geometry/intersect2d.h"
#include "geometry/nurbs.h"

struct PlanarShape {
  enum Kind { line, conic, nurbs } kind = line;
  OdGePoint2d origin;  // t = 0 of a line, the centre of a conic
  OdGeVector2d u, v;   // line: origin + u·t; conic: origin + u·cos t + v·sin t
  double lo = 0, hi = 1;
  bool closed = false;  // a full turn: nothing ends at lo and hi
  bool circular = false;
  const OdGeNurbsData* data = nullptr;  // in the XY plane, owned by others
  OdGePoint2d ends[2];                  // where lo and hi are finite

  static PlanarShape fromLine(OdGePoint2d origin, OdGeVector2d vector, double lo, double hi);
  static PlanarShape fromConic(OdGePoint2d center, OdGeVector2d u, OdGeVector2d v, double lo, double hi);
  static PlanarShape fromNurbs(const OdGeNurbsData& data);
  static PlanarShape of(const OdGeCurve2d& curve);

  bool hasEnd(int i) const { return !closed && std::isfinite(i == 0 ? lo : hi); }
  double endParam(int i) const { return i == 0 ? lo : hi; }
  OdGePoint2d evaluate(double t, OdGeVector2d* derivs = nullptr, int order = 0) const;
  double paramOf(OdGePoint2d p) const;    // on the carrier
  double closestTo(OdGePoint2d p) const;  // on the bounded curve
  // Brings a parameter of the carrier into the bounds when it lies there within the slack, a length; what comes that
  // near to an end is the end.
  bool admit(double& t, double slack) const;
  double largestCoordinate() const;
};

// Long NURBS curves tell now and then how many meetings they have found. It may throw to end the search.
using MeetingsSoFar = std::function<void(size_t)>;

// The meetings of two different shapes, unsorted, with t1 on a.
void meet(const PlanarShape& a, const PlanarShape& b, double tol, OdArray<OdGeMeeting2d>& found, bool& overlap,
          const MeetingsSoFar& tell = {});
// The same, solved in one order for each pair: its digits don't depend on which shape comes first.
void meetInOrder(const PlanarShape& a, const PlanarShape& b, double tol, OdArray<OdGeMeeting2d>& found, bool& overlap,
                 const MeetingsSoFar& tell = {});
// The part of it that divides the curves: for ellipses and NURBS.
void meetFreeform(const PlanarShape& a, const PlanarShape& b, double tol, OdArray<OdGeMeeting2d>& found, bool& overlap,
                  const MeetingsSoFar& tell = {});
// A NURBS curve with itself: each crossing and the seam twice.
void meetItself(const PlanarShape& a, double tol, OdArray<OdGeMeeting2d>& found, const MeetingsSoFar& tell = {});
// The tolerance that coordinates of this size allow.
double attainable(double tol, const PlanarShape& a, const PlanarShape& b);
void sortMeetings(OdArray<OdGeMeeting2d>& found);
