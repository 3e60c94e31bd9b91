#include "geometry/plane_fit.h"

Span spanOf(const OdGePoint3dArray& points, OdGePlane& plane, const OdGeTol& tol) {
  plane = OdGePlane(OdGePoint3d(), OdGeVector3d());
  if (points.empty()) return Span::point;
  const OdGePoint3d& base = points.front();
  double largest = 0;
  for (const auto& p : points) largest = std::max({largest, std::abs(p.x), std::abs(p.y), std::abs(p.z)});
  double near = std::max(tol.equalPoint(), 8 * std::numeric_limits<double>::epsilon() * largest);

  // The point furthest from the first gives the direction, the point furthest from that line gives the normal.
  double reach = 0, height = 0;
  OdGeVector3d along, normal;
  for (const auto& p : points) {
    if (double d = (p - base).length(); d > reach) {
      reach = d;
      along = (p - base) / d;
    }
  }
  if (reach <= near) {
    plane = OdGePlane(base, OdGeVector3d());
    return Span::point;
  }
  for (const auto& p : points) {
    OdGeVector3d across = along.crossProduct(p - base);
    if (double d = across.length(); d > height) {
      height = d;
      normal = across / d;
    }
  }
  if (height <= near) {
    plane = OdGePlane(base, along.perpVector());
    return Span::line;
  }
  plane = OdGePlane(base, normal);
  // If the points are almost collinear, the plane may be slightly tilted, so allow more than the point tolerance.
  // Points of arcs are computed from a possibly distant centre, which makes them less exact.
  const double flat = std::max(near, 1e-10 * reach);
  for (const auto& p : points) {
    if (std::abs(normal.dotProduct(p - base)) > flat) return Span::space;
  }
  return Span::plane;
}

void turnUp(OdGePlane& plane) {
  const OdGeVector3d normal = plane.normal();
  const double up = std::abs(normal.z) > 1e-9 ? normal.z : std::abs(normal.y) > 1e-9 ? normal.y : normal.x;
  if (up < 0) plane.set(plane.pointOnPlane(), -normal);
}
