// Angles, distances and intersections of points, as used by scripts and commands.
#pragma once
#include "geometry/matrix.h"

double kvutAngle(const OdGePoint3d& from, const OdGePoint3d& to);  // angle in the XY plane, [0, 2π); 0 for equal points
double kvutDistance(const OdGePoint3d& a, const OdGePoint3d& b);
OdGePoint3d kvutPolar(const OdGePoint3d& p, double angle, double distance);  // the point moved parallel to the XY plane
// The intersection of two lines; with `teston` only if it is within both segments. RTERROR for parallel, coincident and
// skew lines: `crossing` stays unchanged.
HostStatus kvdbInters(const OdGePoint3d& a1, const OdGePoint3d& a2, const OdGePoint3d& b1, const OdGePoint3d& b2,
                      bool teston, OdGePoint3d& crossing);
// Included angle of the shorter arc with this chord and radius, with the sign of the chord. π if the chord is a
// diameter within rounding; 0 if it is longer. `start` determines the rounding tolerance.
double sweepOver(double chord, double radius, const OdGePoint3d& start);
// Normal of a point list; false if the points are collinear or not coplanar.
bool geCalculateNormal(const OdGePoint3dArray& points, OdGeVector3d& normal, const OdGeTol& tol = OdGeContext::gTol);
// First derivative, at the first point, of the closed smooth curve through the points.
OdGeVector3d kvxgeGetCloseSplineFirstDer(const OdGePoint3dArray& fitPoints);

namespace lmutads {
bool IsEqual(double a, double b, double tol);
int findRealLowestBit(double value);  // decimal position of the first significant digit; 0 for 0
}
