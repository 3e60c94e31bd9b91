// Smooth curves from the vertices of polylines.
#pragma once
#include "geometry/nurbs.h"

// The uniform B-spline of a frame; the degree drops where there are too few points.
OdGeNurbsData splineOfFrame(const OdGePoint3dArray& frame, int degree, bool closed);
// Its points, so many segments for each one of the frame; 0: as SPLINESEGS says. A closed one doesn't repeat the first.
OdGePoint3dArray pointsOfSpline(const OdGePoint3dArray& frame, int degree, bool closed, int perSegment = 0);

// Two arcs that lead smoothly from one point and direction to another.
struct ArcPair {
  OdGePoint2d middle;
  double firstBulge, secondBulge;
};
ArcPair arcsBetween(OdGePoint2d from, double fromAngle, OdGePoint2d to, double toAngle);
// The direction at each vertex: that of the circle through it and its neighbours.
OdGeDoubleArray fitTangents(const OdGePoint2dArray& points, bool closed);
