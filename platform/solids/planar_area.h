// Areas of the plane with holes, as loops of curves: made from curves, combined and measured.
#pragma once
#include <functional>
#include <span>

#include "geometry/hatch_loop.h"

// Outlines run counter-clockwise, holes clockwise: the area lies on the left of each edge.
struct PlanarArea {
  using Loop = OdArray<OdGeCurve2dPtr>;
  std::vector<Loop> loops;
};

// The largest distance at which points of an area of that size are taken for one.
double weldDistance(const PlanarArea& area);

enum class AreaOperation { unite, intersect, subtract };
// Nothing when Esc has ended it.
std::optional<PlanarArea> combined(const PlanarArea& a, const PlanarArea& b, AreaOperation operation);
// Of thousands in one go. Asked is with the numbers of those that lie over a place, in order.
std::optional<PlanarArea> combined(std::span<const PlanarArea* const> areas,
                                   const std::function<bool(const std::vector<size_t>&)>& isFilled);

// Integrals over the area, of distances from one point.
struct AreaMoments {
  double area = 0, x = 0, y = 0, xx = 0, yy = 0, xy = 0;
};
AreaMoments momentsOf(const PlanarArea& area, OdGePoint2d from = {});

// What they cover together. Each is compared with those that it meets only.
double unitedArea(const std::vector<PlanarArea>& areas);
