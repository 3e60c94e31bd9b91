// Curve fitting for polylines (PEDIT Fit and Spline).
#pragma once
#include "geometry/nurbs.h"

// The uniform B-spline with `frame` as control points. The degree is reduced if there are too few points.
OdGeNurbsData splineOfFrame(const OdGePoint3dArray& frame, int degree, bool closed);
// Points on that spline, perSegment for each control point; 0: as SPLINESEGS says. A closed one doesn't repeat the
// first point.
OdGePoint3dArray pointsOfSpline(const OdGePoint3dArray& frame, int degree, bool closed, int perSegment = 0);

// Two tangent arcs that connect two points with given tangent directions (a biarc).
struct ArcPair {
  OdGePoint2d middle;
  double firstBulge, secondBulge;
};
ArcPair arcsBetween(OdGePoint2d from, double fromAngle, OdGePoint2d to, double toAngle);
// The tangent angle at each vertex: that of the circle through it and its neighbours.
OdGeDoubleArray fitTangents(const OdGePoint2dArray& points, bool closed);
