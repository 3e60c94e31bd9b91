#include "entities/straight.h"

double lineParamNearestAlong(const OdGePoint3d& base, const OdGeVector3d& unitDir, const OdGePoint3d& point,
                             const OdGeVector3d& direction) {
  const OdGeVector3d sight = direction.normal(), gap = point - base;
  const OdGeVector3d seen = unitDir - sight * unitDir.dotProduct(sight);
  const double length = seen.lengthSqrd();
  return length < 1e-20 ? gap.dotProduct(unitDir) : gap.dotProduct(seen) / length;
}

OdGePlane planeThrough(const OdGePoint3d& point, const OdGeVector3d& direction, const OdGeVector3d& wantedNormal) {
  const OdGeVector3d along = direction.normal();
  OdGeVector3d normal = wantedNormal - along * wantedNormal.dotProduct(along);
  if (normal.length() < 1e-10) normal = along.perpVector();
  return OdGePlane(point, normal);
}
