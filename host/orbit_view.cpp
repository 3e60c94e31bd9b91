#include "orbit_view.h"

#include "editor/current_space.h"
#include "entities/spatial_index.h"
#include "entities/viewport.h"
#include "geometry/screen_axes.h"

bool canOrbit() {
  const OdDbObjectId id = kvedGetCurViewportObjectId();
  const auto viewport = open<OdDbViewport>(id);
  return id.isNull() || (viewport && !viewport->isPaperSpaceViewport() && !viewport->holdsView());
}

void orbit(ViewState& view, double sideways, double upward) {
  const OdGeMatrix3d axes = screenAxes(view.target, view.direction, view.twist);
  OdGeVector3d right = axes.column(0), up = axes.column(1), back = axes.column(2);
  // Rotate around the depth of the objects, as the view's target may be far away.
  OdGePoint3d middle = axes * OdGePoint3d(view.center.x, view.center.y, 0);
  const OdGeExtents3d all = extentsOf(lmutads::getCurrentSpaceId());
  if (all.isValid()) middle += back * (all.center() - middle).dotProduct(back);

  const double uprightAgain = std::atan2(up.z, std::abs(back.z));
  if (up.z > -1e-9 && std::cos(upward) * up.z + std::sin(upward) * back.z < 0)
    upward = back.z > 0 ? -uprightAgain : uprightAgain;
  right.rotateBy(-sideways, OdGeVector3d::kZAxis);
  back.rotateBy(upward, axes.column(0)).rotateBy(-sideways, OdGeVector3d::kZAxis);

  view.target = middle;
  view.center = {};
  view.direction = back * view.direction.length();
  view.twist = -screenAxes(middle, back, 0).column(0).angleTo(right, back);
}
