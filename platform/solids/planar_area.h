// Areas of the plane with holes, as loops of curves: made from curves, combined and measured.
#pragma once
#include "geometry/hatch_loop.h"

// Outlines run counter-clockwise, holes clockwise: the area lies on the left of each edge.
struct PlanarArea {
  using Loop = OdArray<OdGeCurve2dPtr>;
  std::vector<Loop> loops;
};

enum class AreaOperation { unite, intersect, subtract };  // all others from the first one
// Of thousands in one go. Places no farther apart than the slack are one. Nothing when Esc has ended it.
std::optional<PlanarArea> combined(std::vector<PlanarArea> areas, AreaOperation operation, double slack);

// Integrals over the area, of distances from one point.
struct AreaMoments {
  double area = 0, x = 0, y = 0, xx = 0, yy = 0, xy = 0;
};
AreaMoments momentsOf(const PlanarArea& area, OdGePoint2d from = {});
