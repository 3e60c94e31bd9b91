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
  if (indexed_ < loops_.size()) {
    std::vector<EdgeTree::Entry> loops, edges;
    for (const OdGeBooleanLoop& loop : loops_)
      loops.push_back({{loop.extents().minPoint.convert2d(), loop.extents().maxPoint.convert2d()}, int(loops.size())});
    for (const auto& edge : edges_) edges.push_back({edge->orthoBoundBlock(), int(edges.size())});
    loopTree_ = EdgeTree(std::move(loops));
    edgeTree_ = EdgeTree(std::move(edges));
    indexed_ = loops_.size();
  }
  int around = 0;
  bool isOnEdge = false;
  loopTree_.visit({point, point}, [&](int i) {
    double distance = 0;
    const OdGeLocation where = loops_[size_t(i)].pointLocation(point, distance);
    isOnEdge |= where == OdGeLocation::onEdge;
    around += where == OdGeLocation::inside;
  });
  return isOnEdge ? OdGeLocation::onEdge : around % 2 ? OdGeLocation::inside : OdGeLocation::outside;
}

bool FilledArea::hasPart(const HatchLoopInfo::Curves& edges, OdGeLocation where) const {
  OdArray<OdGeMeeting2d> crossings;
  return std::ranges::any_of(edges, [&](const auto& edge) {
    const OdGeInterval range = edge->getInterval();
    if (locate(edge->evalPoint((range.lowerBound() + range.upperBound()) / 2)) == where) return true;
    std::vector<double> cuts{range.lowerBound(), range.upperBound()};
    edgeTree_.visit(edge->orthoBoundBlock(), [&](int i) {
      intersect(*edge, *edges_[i], OdGeContext::gTol, crossings);
      for (const OdGeMeeting2d& crossing : crossings) cuts.push_back(crossing.t1);
    });
    std::ranges::sort(cuts);
    for (size_t i = 0; i + 1 < cuts.size(); ++i) {
      const bool isPart = cuts[i + 1] - cuts[i] > 1e-9 * range.length();
      if (isPart && locate(edge->evalPoint((cuts[i] + cuts[i + 1]) / 2)) == where) return true;
    }
    return false;
  });
}
