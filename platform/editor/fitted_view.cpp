#include "editor/fitted_view.h"

#include "database/styles/shown_view.h"

// Returns the view height that fits the points in perspective. Also moves the target to the depth of the points, so
// that they aren't behind the camera.
static double stepBackFrom(std::span<const OdGePoint3d> points, double middle, double aspect, ViewState& view) {
  const double back = distanceOfEye(view.lensLength, 1);
  // Each point requires a certain view height if it is to appear at the border of a view centred at the origin.
  double right = -1e300, left = right, up = right, down = right;
  for (const OdGePoint3d& p : points) {
    const double x = 2 * p.x / aspect, y = 2 * p.y, nearer = (p.z - middle) / back;
    right = std::max(right, nearer + x);
    left = std::max(left, nearer - x);
    up = std::max(up, nearer + y);
    down = std::max(down, nearer - y);
  }
  view.target += view.direction.normal() * middle;
  view.center = {(right - left) * aspect / 4, (up - down) / 4};
  return std::max(right + left, up + down) / 2;
}

void fitView(ViewState& view, std::span<const OdGePoint3d> points, double margin) {
  if (points.empty()) return;
  OdGeExtents3d box;
  for (const OdGePoint3d& p : points) box.addPoint(p);
  const double aspect = currentAspect();
  const OdGeVector3d size = box.maxPoint - box.minPoint;
  double height = std::max(size.y, size.x / aspect) * margin;
  if (view.perspective)
    height = stepBackFrom(points, box.center().z, aspect, view) * margin;
  else
    view.center = box.center().convert2d();
  if (height > 0) {
    view.height = height;
    view.width = height * aspect;
  }
}

void fitView(ViewState& view, const OdGeExtents3d& box) {
  if (!box.isValid()) return;
  const auto& [low, high] = box;
  std::vector<OdGePoint3d> corners;
  for (int i = 0; i < 8; ++i)
    corners.push_back({i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z});
  fitView(view, corners, 1.05);
}
