#include <array>
#include <cmath>
#include <map>
#include <numeric>

#include "geometry/ellipse3d.h"
#include "modeller/model_body.h"

namespace {

constexpr double near = 1e-6;

struct Conic {
  OdGeEllipArc3d whole;
  size_t at;                                    // index of the edge with the first arc
  std::vector<std::pair<double, double>> arcs;  // angles from 0 to 2π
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

struct Line {
  size_t at;  // index of its edge
  OdGePoint3d from, to;
  double length() const { return from.distanceTo(to); }
  bool continuesIn(const Line& other) const {
    const double turn = (to - from).normal().crossProduct((other.to - other.from).normal()).length();
    return turn < std::min(1e-4, 1e-6 + 1e-7 / std::min(length(), other.length()));
  }
};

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
        if (i)
          all.push_back(std::move(edge));
        else
          all[conic.at] = std::move(edge);
      }
    }
  }
  edges = std::move(all);
}

void joinLines(std::vector<ProjectedEdge>& edges) {
  std::vector<Line> lines;
  struct End {
    double order;
    size_t line;
    OdGePoint3d point;
  };
  std::vector<End> ends;
  for (size_t i = 0; i < edges.size(); ++i) {
    if (edges[i].curve->type() != OdGeType::lineSeg) continue;
    const OdGeInterval range = edges[i].curve->getInterval();
    const Line line{i, edges[i].curve->evalPoint(range.lowerBound()), edges[i].curve->evalPoint(range.upperBound())};
    if (!(line.length() > near)) continue;
    for (const OdGePoint3d& p : {line.from, line.to})
      ends.push_back({0.53 * p.x + 0.61 * p.y + 0.59 * p.z, lines.size(), p});
    lines.push_back(line);
  }
  std::ranges::sort(ends, {}, &End::order);
  std::vector<size_t> leader(lines.size());
  std::iota(leader.begin(), leader.end(), size_t(0));
  const auto leaderOf = [&](size_t i) {
    while (leader[i] != i) i = leader[i] = leader[leader[i]];
    return i;
  };
  const auto areAlike = [&](const ProjectedEdge& a, const ProjectedEdge& b) {
    return a.body == b.body && a.isHidden == b.isHidden && a.isSmooth == b.isSmooth;
  };
  for (size_t i = 0; i < ends.size(); ++i) {
    for (size_t k = i + 1; k < ends.size() && ends[k].order < ends[i].order + near; ++k) {
      const size_t a = leaderOf(ends[i].line), b = leaderOf(ends[k].line);
      if (a == b || ends[i].point.distanceTo(ends[k].point) > near ||
          !areAlike(edges[lines[a].at], edges[lines[b].at]) || !lines[a].continuesIn(lines[b]))
        continue;
      // Extend the first line to the ends of both.
      Line &whole = lines[std::min(a, b)], &other = lines[std::max(a, b)];
      const OdGeVector3d along = whole.length() > other.length() ? whole.to - whole.from : other.to - other.from;
      const auto [from, to] = std::ranges::minmax({whole.from, whole.to, other.from, other.to}, {},
                                                  [&](const OdGePoint3d& p) { return p.asVector().dotProduct(along); });
      const bool isTurned = (whole.to - whole.from).dotProduct(along) < 0;
      whole.from = isTurned ? to : from;
      whole.to = isTurned ? from : to;
      leader[std::max(a, b)] = std::min(a, b);
    }
  }
  std::vector<bool> isGone(edges.size());
  for (size_t i = 0; i < lines.size(); ++i) {
    const Line& line = lines[i];
    if (leader[i] != i)
      isGone[line.at] = true;
    else
      edges[line.at].curve = std::make_shared<OdGeLineSeg3d>(line.from, line.to);
  }
  size_t at = 0;
  std::erase_if(edges, [&](const ProjectedEdge&) { return isGone[at++]; });
}
