#include "hatch/fill_angle.h"

#include "annotation/hatch.h"
#include "editor/coordinates.h"

double ucsAngleIn(const OdDbHatch& hatch) {
  const OdGeVector3d x = kvdbWcs2Ecs(ucsXDir(), hatch.normal());
  return std::hypot(x.x, x.y) > 1e-6 ? std::atan2(x.y, x.x) : 0;
}
