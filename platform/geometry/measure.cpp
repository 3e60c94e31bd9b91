#include "geometry/measure.h"

#include "geometry/linear3d.h"
#include "geometry/plane_fit.h"
#include "geometry/tolerances.h"

double kvutAngle(const OdGePoint3d& from, const OdGePoint3d& to) { return (to - from).convert2d().angle(); }
double kvutDistance(const OdGePoint3d& a, const OdGePoint3d& b) { return a.distanceTo(b); }
OdGePoint3d kvutPolar(const OdGePoint3d& p, double angle, double distance) {
  return {p.x + distance * std::cos(angle), p.y + distance * std::sin(angle), p.z};
}

HostStatus kvdbInters(const OdGePoint3d& a1, const OdGePoint3d& a2, const OdGePoint3d& b1, const OdGePoint3d& b2,
                      bool teston, OdGePoint3d& crossing) {
  OdGeLineSeg3d a(a1, a2), b(b1, b2);
  const OdGeTol near = toleranceAt(a1);
  bool found = teston ? a.intersectWith(b, crossing, near) : a.getLine().intersectWith(b.getLine(), crossing, near);
  return found ? RTNORM : RTERROR;
}

bool geCalculateNormal(const OdGePoint3dArray& points, OdGeVector3d& normal, const OdGeTol& tol) {
  OdGePlane plane;
  if (spanOf(points, plane, tol) != Span::plane) return false;
  // Orient the normal so that the points run counter-clockwise.
  OdGeVector3d round;
  for (size_t i = 0; i < points.size(); ++i) {
    round += (points[i] - points[0]).crossProduct(points[(i + 1) % points.size()] - points[0]);
  }
  normal = round.dotProduct(plane.normal()) < 0 ? -plane.normal() : plane.normal();
  return true;
}

double sweepOver(double chord, double radius, const OdGePoint3d& start) {
  if (std::abs(chord) > 2 * radius + pointToleranceAt(start)) return 0;
  return 2 * std::asin(std::clamp(chord / (2 * radius), -1.0, 1.0));
}

bool lmutads::IsEqual(double a, double b, double tol) { return std::abs(a - b) <= tol; }
int lmutads::findRealLowestBit(double value) {
  return value == 0 || !std::isfinite(value) ? 0 : int(std::floor(std::log10(std::abs(value))));
}
