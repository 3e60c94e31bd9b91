/*
 * Builds and changes planes so that u, v and the normal form a right-handed system. Each way of
 * setting a plane computes v as normal × u instead of taking it from the caller, so oblique input
 * still gives perpendicular axes.
 */
#include "geometry/plane.h"

const OdGePlane OdGePlane::kXYPlane;
const OdGePlane OdGePlane::kYZPlane{{0, 0, 0}, OdGeVector3d(1, 0, 0)};
const OdGePlane OdGePlane::kZXPlane{{0, 0, 0}, OdGeVector3d(0, 1, 0)};

OdGePlane::OdGePlane(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v) : origin_(origin) {
  normal_ = u.crossProduct(v).normalize();
  u_ = u.normal();
  v_ = normal_.crossProduct(u_);
}
OdGePlane& OdGePlane::set(const OdGePoint3d& point, const OdGeVector3d& normal) {
  origin_ = point;
  normal_ = normal.normal();
  u_ = normal_.perpVector();
  v_ = normal_.crossProduct(u_);
  return *this;
}
OdGePlane& OdGePlane::set(const OdGePoint3d& uPoint, const OdGePoint3d& origin, const OdGePoint3d& vPoint) {
  return *this = OdGePlane(origin, uPoint - origin, vPoint - origin);
}
bool OdGePlane::isOn(const OdGePoint3d& p, const OdGeTol& tol) const {
  const double largest = std::max(p.asVector().length(), origin_.asVector().length());
  return std::abs(signedDistanceTo(p)) <=
         std::max(tol.equalPoint(), 16 * std::numeric_limits<double>::epsilon() * largest);
}
bool OdGePlane::isCoplanarTo(const OdGePlane& other, const OdGeTol& tol) const {
  // The normals may also be opposite.
  return normal_.isParallelTo(other.normal_, tol) && isOn(other.origin_, tol);
}
OdGePlane& OdGePlane::reverseNormal() {
  normal_.negate();
  // Without this, u × v would no longer be the normal. Planar coordinates (2, 3) of a point become
  // (2, −3).
  v_.negate();
  return *this;
}
// The normal is rebuilt from the moved axes, so mirroring z leaves the normal of the XY plane at
// +z.
OdGePlane& OdGePlane::transformBy(const OdGeMatrix3d& m) { return *this = OdGePlane(m * origin_, m * u_, m * v_); }
