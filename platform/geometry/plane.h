// A plane with an orthonormal coordinate system.
#pragma once
#include "geometry/matrix.h"

class OdGeLinearEnt3d;

// The origin and the three axes change together: paramOf() and evalPoint() undo each other only
// for points on the plane and while u, v and the normal are perpendicular unit vectors.
class OdGePlane {
 public:
  static const OdGePlane kXYPlane, kYZPlane, kZXPlane;

  OdGePlane() = default;
  OdGePlane(const OdGePoint3d& point, const OdGeVector3d& normal) { set(point, normal); }
  // `origin` is the middle argument. The normal is (uPoint - origin) × (vPoint - origin).
  OdGePlane(const OdGePoint3d& uPoint, const OdGePoint3d& origin, const OdGePoint3d& vPoint) {
    set(uPoint, origin, vPoint);
  }
  // u keeps its direction; v only tells the side and may be oblique to u. They must not be
  // parallel, or there is no normal.
  OdGePlane(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v);
  // Chooses u by perpVector(), so the axes depend on the normal alone and not on the point.
  OdGePlane& set(const OdGePoint3d& point, const OdGeVector3d& normal);
  OdGePlane& set(const OdGePoint3d& uPoint, const OdGePoint3d& origin, const OdGePoint3d& vPoint);

  const OdGeVector3d& normal() const { return normal_; }
  const OdGePoint3d& pointOnPlane() const { return origin_; }
  void get(OdGePoint3d& origin, OdGeVector3d& u, OdGeVector3d& v) const {
    origin = origin_;
    u = u_;
    v = v_;
  }
  void getCoordSystem(OdGePoint3d& origin, OdGeVector3d& u, OdGeVector3d& v) const { get(origin, u, v); }
  OdGeMatrix3d toWorld() const { return OdGeMatrix3d::coordSystem(origin_, u_, v_, normal_); }
  // The part along the normal is dropped, so a point off the plane gets the coordinates of its
  // orthogonal projection.
  OdGePoint2d paramOf(const OdGePoint3d& p) const {
    return {(p - origin_).dotProduct(u_), (p - origin_).dotProduct(v_)};
  }
  OdGePoint3d evalPoint(OdGePoint2d p) const { return origin_ + u_ * p.x + v_ * p.y; }

  // Positive on the side the normal points to. It is a true length only because the normal has
  // length 1.
  double signedDistanceTo(const OdGePoint3d& p) const { return (p - origin_).dotProduct(normal_); }
  double distanceTo(const OdGePoint3d& p) const { return std::abs(signedDistanceTo(p)); }
  OdGePoint3d closestPointTo(const OdGePoint3d& p) const { return p - normal_ * signedDistanceTo(p); }
  bool isOn(const OdGePoint3d& p, const OdGeTol& tol = OdGeContext::gTol) const;
  bool isCoplanarTo(const OdGePlane& other, const OdGeTol& tol = OdGeContext::gTol) const;
  // Keeps the origin and u but negates v, so planar coordinates taken before are no longer valid.
  OdGePlane& reverseNormal();
  OdGePlane& transformBy(const OdGeMatrix3d& m);
  // The intersection point within the bounds of the line; false if the line is parallel to the plane or in it.
  bool intersectWith(const OdGeLinearEnt3d& line, OdGePoint3d& point, const OdGeTol& tol = OdGeContext::gTol) const;

 private:
  OdGePoint3d origin_;
  // The defaults are the XY plane, which kXYPlane relies on.
  OdGeVector3d u_{1, 0, 0}, v_{0, 1, 0}, normal_{0, 0, 1};
};
