/*
 * Compares the recomputed position exactly, without tolerance, so that even a tiny move makes
 * stored() convert the current coordinates instead.
 */
#include "geometry/point_in_plane.h"

#include "geometry/matrix.h"

PointInPlane::PointInPlane(const OdGePoint3d& stored, const OdGeVector3d& normal)
    : OdGePoint3d(OdGeMatrix3d::planeToWorld(normal) * stored), stored_(stored) {}

OdGePoint3d PointInPlane::stored(const OdGeVector3d& normal) const {
  const PointInPlane same(stored_, normal);
  const bool isHere = same.x == x && same.y == y && same.z == z;
  return isHere ? stored_ : OdGeMatrix3d::worldToPlane(normal) * *this;
}
