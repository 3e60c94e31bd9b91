// Planar areas with holes, bounded by loops of curves: combining and measuring them.
#pragma once
#include "geometry/hatch_loop.h"

// Outlines run counter-clockwise, holes clockwise, so the area is on the left of each edge.
struct PlanarArea {
  using Loop = OdArray<OdGeCurve2dPtr>;
  std::vector<Loop> loops;
};

enum class AreaOperation { unite, intersect, subtract };  // subtracts all others from the first
// Combines any number of areas in one step. Points closer than `slack` are considered equal. Returns nothing if
// cancelled with Esc.
std::optional<PlanarArea> combined(std::vector<PlanarArea> areas, AreaOperation operation, double slack);

// Integrals over the area of x, y, x², y² and xy, relative to a point.
struct AreaMoments {
  double area = 0, x = 0, y = 0, xx = 0, yy = 0, xy = 0;
};
AreaMoments momentsOf(const PlanarArea& area, OdGePoint2d from = {});
