#include <array>
#include <cmath>
#include <map>

#include "geometry/ellipse3d.h"
#include "modeller/model_body.h"

namespace {

constexpr double near = 1e-6;

struct Conic {
  OdGeEllipArc3d whole;
  size_t at;                                    // of the edge that holds its first arc
  std::vector<std::pair<double, double>> arcs;  // from 0 … 2π on
};

bool isSameConic(const OdGeEllipArc3d& a, const OdGeEllipArc3d& b) {
  return a.normal().isParallelTo(b.normal()) && (a.isCircular() || a.majorAxis().isParallelTo(b.majorAxis()));
}

std::pair<double, double> spanOn(const OdGeEllipArc3d& whole, const OdGeEllipArc3d& arc) {
  const bool isTurned = arc.normal().dotProduct(whole.normal()) < 0;
  const OdGeVector3d to = arc.evalPoint(isTurned ? arc.endAng() : arc.startAng()) - whole.center();
  const double start = reduceAngle(std::atan2(to.dotProduct(whole.minorAxis()) / whole.minorRadius(),
                                              to.dotProduct(whole.majorAxis()) / whole.majorRadius()));
  return {start, start + arc.endAng() - arc.startAng()};
}

void joinMeeting(std::vector<std::pair<double, double>>& arcs) {
  std::ranges::sort(arcs);
  std::vector<std::pair<double, double>> joined;
  for (const auto& arc : arcs) {
    if (!joined.empty() && arc.first <= joined.back().second + near)
      joined.back().second = std::max(joined.back().second, arc.second);
    else
      joined.push_back(arc);
  }
  if (joined.size() > 1 && joined.front().first + Oda2PI <= joined.back().second + near) {
    joined.back().second = std::max(joined.back().second, joined.front().second + Oda2PI);
    joined.erase(joined.begin());
  }
  if (joined[0].second - joined[0].first >= Oda2PI - near) joined = {{0, Oda2PI}};
  arcs = std::move(joined);
}

}  // namespace

void joinArcs(std::vector<ProjectedEdge>& edges) {
  std::vector<ProjectedEdge> all;
  std::map<std::array<int64_t, 7>, std::vector<Conic>> known;
  for (ProjectedEdge& edge : edges) {
    const OdGeType type = edge.curve->type();
    all.push_back(edge);
    if (type != OdGeType::circArc && type != OdGeType::ellipArc) continue;
    const OdGeEllipArc3d arc = type == OdGeType::circArc
                                   ? OdGeEllipArc3d(static_cast<const OdGeCircArc3d&>(*edge.curve))
                                   : static_cast<const OdGeEllipArc3d&>(*edge.curve);
    if (!(arc.minorRadius() > near)) continue;
    const auto rounded = [](double value) { return int64_t(std::llround(value / near)); };
    const OdGePoint3d& center = arc.center();
    const int kind = edge.isHidden | edge.isSmooth << 1 | edge.isOutline << 2;
    std::vector<Conic>& alike =
        known[{rounded(center.x), rounded(center.y), rounded(center.z), rounded(arc.majorRadius()),
               rounded(arc.minorRadius()), kind, int64_t(edge.body)}];
    const auto same = std::ranges::find_if(alike, [&](const Conic& one) { return isSameConic(one.whole, arc); });
    if (same == alike.end()) {
      alike.push_back({arc, all.size() - 1, {spanOn(arc, arc)}});
    } else {
      same->arcs.push_back(spanOn(same->whole, arc));
      all.pop_back();
    }
  }
  for (auto& [key, alike] : known) {
    for (Conic& conic : alike) {
      if (conic.arcs.size() < 2) continue;
      joinMeeting(conic.arcs);
      for (size_t i = 0; i < conic.arcs.size(); ++i) {
        const auto& [from, to] = conic.arcs[i];
        const OdGeEllipArc3d& e = conic.whole;
        ProjectedEdge edge = all[conic.at];
        if (e.isCircular())
          edge.curve =
              std::make_shared<OdGeCircArc3d>(e.center(), e.normal(), e.majorAxis(), e.majorRadius(), from, to);
        else
          edge.curve = std::make_shared<OdGeEllipArc3d>(e.center(), e.majorAxis(), e.minorAxis(), e.majorRadius(),
                                                        e.minorRadius(), from, to);
        i ? all.push_back(std::move(edge)) : void(all[conic.at] = std::move(edge));
      }
    }
  }
  edges = std::move(all);
}
