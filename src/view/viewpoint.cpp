#include "view/viewpoint.h"

#include "editor/views.h"
#include "viewport/view_fitting.h"

ViewpointAngles anglesOf(const OdGeVector3d& direction) {
  const OdGeVector2d flat = direction.convert2d();
  if (direction.isParallelTo(OdGeVector3d::kZAxis)) {
    return direction.z > 0 ? ViewpointAngles() : ViewpointAngles{OdaPI2, -OdaPI2};
  }
  return {flat.angle(), std::atan2(direction.z, flat.length())};
}

OdGeVector3d directionOf(const ViewpointAngles& angles) {
  const double flat = std::cos(angles.fromPlane);
  if (std::abs(flat) < 1e-12) return {0, 0, std::copysign(1.0, angles.fromPlane)};  // plan view from above or below
  return {std::cos(angles.fromX) * flat, std::sin(angles.fromX) * flat, std::sin(angles.fromPlane)};
}

HostStatus lookFrom(const OdGeVector3d& direction, double twist) {
  ViewState view = currentView();
  view.target = {};
  view.center = {};
  view.direction = direction;
  view.twist = twist;
  const HostStatus status = setCurrentView(view);
  if (status == RTNORM) zoomExtentsQuietly();
  return status;
}
