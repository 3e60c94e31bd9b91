// Angles, distances and crossings of plain points.
#pragma once
#include "geometry/matrix.h"

double kvutAngle(const OdGePoint3d& from, const OdGePoint3d& to);  // in the XY plane, [0, 2π); 0 for equal points
double kvutDistance(const OdGePoint3d& a, const OdGePoint3d& b);   // in space
OdGePoint3d kvutPolar(const OdGePoint3d& p, double angle, double distance);  // moved in its XY plane
// The crossing of two lines, with teston within both segments. Nothing is written when they have none: RTERROR for
// parallel, coincident and skew lines.
HostStatus kvdbInters(const OdGePoint3d& a1, const OdGePoint3d& a2, const OdGePoint3d& b1, const OdGePoint3d& b2,
                      bool teston, OdGePoint3d& crossing);
// The turn of the shorter arc over a chord from the point, with the sign of the chord. A diameter is one too, however
// it is rounded; 0 for longer ones.
double sweepOver(double chord, double radius, const OdGePoint3d& start);
// The normal of a point list; false for collinear points and for points that don't lie in one plane.
bool geCalculateNormal(const OdGePoint3dArray& points, OdGeVector3d& normal, const OdGeTol& tol = OdGeContext::gTol);
// The first derivative, at its first point, of the closed smooth curve through the points.
OdGeVector3d kvxgeGetCloseSplineFirstDer(const OdGePoint3dArray& fitPoints);

namespace lmutads {
bool IsEqual(double a, double b, double tol);
int findRealLowestBit(double value);  // the decimal position of the first significant digit; 0 for 0
}
