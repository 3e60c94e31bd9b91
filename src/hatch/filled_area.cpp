#include "hatch/filled_area.h"

#include "annotation/hatch.h"
#include "boundary/loop_geometry.h"
#include "geometry/intersect2d.h"

void FilledArea::add(const HatchLoopInfo& loop, const OdGeVector3d& normal) {
  if (loop.loopType & OdDbHatch::kTextbox) return;
  HatchLoopInfo::Curves edges = loopEdgeCurves(loop, normal);
  loops_.push_back(OdGeBooleanLoop(edges));
  for (auto& edge : edges) edges_.append(std::move(edge));
}

OdGeLocation FilledArea::locate(OdGePoint2d point) const {
  int around = 0;
  for (const OdGeBooleanLoop& loop : loops_) {
    double distance = 0;
    const OdGeLocation where = loop.pointLocation(point, distance);
    if (where == OdGeLocation::onEdge) return where;
    around += where == OdGeLocation::inside;
  }
  return around % 2 ? OdGeLocation::inside : OdGeLocation::outside;
}

bool FilledArea::hasPart(const HatchLoopInfo::Curves& edges, OdGeLocation where) const {
  OdArray<OdGeMeeting2d> crossings;
  return std::ranges::any_of(edges, [&](const auto& edge) {
    const OdGeInterval range = edge->getInterval();
    std::vector<double> cuts{range.lowerBound(), range.upperBound()};
    for (const auto& own : edges_) {
      if (own->orthoBoundBlock().isDisjoint(edge->orthoBoundBlock())) continue;
      intersect(*edge, *own, OdGeContext::gTol, crossings);
      for (const OdGeMeeting2d& crossing : crossings) cuts.push_back(crossing.t1);
    }
    std::ranges::sort(cuts);
    for (size_t i = 0; i + 1 < cuts.size(); ++i) {
      const bool isPart = cuts[i + 1] - cuts[i] > 1e-9 * range.length();
      if (isPart && locate(edge->evalPoint((cuts[i] + cuts[i + 1]) / 2)) == where) return true;
    }
    return false;
  });
}
