#include "geometry/screen_axes.h"

OdGeMatrix3d screenAxes(const OdGePoint3d& target, const OdGeVector3d& direction, double twist) {
  const OdGeVector3d z = direction.isZeroLength() ? OdGeVector3d::kZAxis : direction.normal();
  const OdGeVector3d x = z.perpVector().rotateBy(-twist, z);
  return OdGeMatrix3d::coordSystem(target, x, z.crossProduct(x), z);
}
