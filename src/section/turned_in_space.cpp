#include "section/turned_in_space.h"

#include <algorithm>

#include "geometry/plane.h"

namespace {

constexpr double same = 1e-5;  // the modeller only comes near to where outlines end

// Along a direction in which the corners of boards lie apart.
double heightOf(const OdGePoint3d& point) { return 0.618 * point.x + 0.3717 * point.y + 0.6927 * point.z; }

struct Solid {
  size_t index;
  std::vector<OdGePoint3d> before, now;
  OdGePoint3d middle;
  OdGeVector3d way;
  bool isMoved = false, isWhole = false;  // to another place; as it was

  Solid(size_t i, const CornersInSpace& corners) : index(i), before(corners.before), now(corners.now) {
    std::ranges::sort(now, {}, heightOf);
    middle = middleOf(before), way = middleOf(now) - middle;
    isMoved = !fits({}), isWhole = fits(OdGeMatrix3d::translation(way));
  }
  static OdGePoint3d middleOf(const std::vector<OdGePoint3d>& points) {
    OdGeVector3d sum;
    for (const OdGePoint3d& point : points) sum += point.asVector();
    return OdGePoint3d() + sum / double(points.size());
  }
  bool fits(const OdGeMatrix3d& matrix) const {
    return before.size() == now.size() && std::ranges::all_of(before, [&](const OdGePoint3d& point) {
             const OdGePoint3d there = matrix * point;
             auto at = std::ranges::lower_bound(now, heightOf(there) - 2 * same, {}, heightOf);
             for (; at != now.end() && heightOf(*at) < heightOf(there) + 2 * same; ++at)
               if (at->distanceTo(there) < same) return true;
             return false;
           });
  }
};

// About the origin.
std::vector<OdGeMatrix3d> turnsToTry(const std::vector<const Solid*>& moved) {
  std::vector<OdGeVector3d> apart;
  for (const Solid* solid : moved) {
    const OdGeVector3d way = solid->way - moved[0]->way;
    if (way.length() > same && (apart.empty() || !way.isParallelTo(apart[0], OdGeTol(1e-6)))) apart.push_back(way);
    if (apart.size() == 2) break;
  }
  std::vector<OdGeVector3d> normals{OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, OdGeVector3d::kZAxis}, axes = normals;
  if (!apart.empty()) normals.push_back(apart[0].normal());
  if (apart.size() > 1) axes.push_back(apart[0].crossProduct(apart[1]).normal());
  std::vector<OdGeMatrix3d> turns;
  for (const OdGeVector3d& normal : normals) turns.push_back(OdGeMatrix3d::mirroring(OdGePlane({}, normal)));
  for (const OdGeVector3d& axis : axes)
    for (const double angle : {OdaPI, OdaPI2, -OdaPI2}) turns.push_back(OdGeMatrix3d::rotation(angle, axis));
  return turns;
}

}  // namespace

std::optional<TurnInSpace> findTurnInSpace(const std::vector<CornersInSpace>& corners,
                                           const OdGeVector3d& towardViewer) {
  std::vector<Solid> solids;
  for (size_t i = 0; i < corners.size(); ++i)
    if (!corners[i].before.empty() && !corners[i].now.empty()) solids.emplace_back(i, corners[i]);
  std::vector<const Solid*> moved;
  for (const Solid& solid : solids)
    if (solid.isMoved) moved.push_back(&solid);
  std::vector<const Solid*> most;
  OdGeMatrix3d common;
  constexpr size_t enough = 4;
  for (size_t i = 0; i < std::min(moved.size(), enough); ++i) {
    const Solid& first = *moved[i];
    for (const OdGeMatrix3d& turn : turnsToTry(moved)) {
      if ((turn * towardViewer).isParallelTo(towardViewer, OdGeTol(1e-9))) continue;
      const OdGeMatrix3d matrix = OdGeMatrix3d::translation(first.middle + first.way - turn * first.middle) * turn;
      if (!first.fits(matrix)) continue;
      std::vector<const Solid*> all;
      for (const Solid& solid : solids)
        if (solid.fits(matrix)) all.push_back(&solid);
      const bool isTold = std::ranges::any_of(all, [&](const Solid* solid) {
        return solid->isMoved && (!solid->isWhole || !solid->way.isEqualTo(first.way, OdGeTol(same)));
      });
      if (isTold && all.size() > most.size()) most = all, common = matrix;
    }
  }
  if (most.empty()) return std::nullopt;
  TurnInSpace found{common, {}, std::ranges::any_of(most, [](const Solid* solid) { return !solid->isWhole; })};
  const bool areAll = most.size() == corners.size();
  found.isSure |= areAll && most.size() > 2;
  if (!found.isSure && !areAll && (most.size() < 3 || std::ranges::count(most, true, &Solid::isMoved) == 1))
    return std::nullopt;
  for (const Solid* solid : most)
    if (areAll || !found.isSure || solid->isMoved) found.solids.push_back(solid->index);
  return found;
}
