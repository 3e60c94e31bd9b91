#include "geometry/outlines.h"

#include "geometry/passages.h"

Outlines::Outlines(std::span<const OdGePoint2dArray> loops) {
  std::vector<EdgeTree::Entry> boxes;
  for (const OdGePoint2dArray& outline : loops) {
    if (outline.isEmpty()) continue;
    Loop loop{outline, {}};
    loop.points.append(OdGePoint2d(outline.first()));
    std::vector<OdGeExtents2d> groups((loop.edges() + fan - 1) / fan);
    for (size_t i = 0; i < loop.edges(); ++i)
      groups[i / fan].addPoint(loop.points[i]), groups[i / fan].addPoint(loop.points[i + 1]);
    while (groups.size() > 1) {
      std::vector<OdGeExtents2d> above((groups.size() + fan - 1) / fan);
      for (size_t i = 0; i < groups.size(); ++i) above[i / fan].addExt(groups[i]);
      loop.levels.push_back(std::exchange(groups, std::move(above)));
    }
    loop.levels.push_back(std::move(groups));
    boxes.push_back({loop.levels.back()[0], int(loops_.size())});
    loops_.push_back(std::move(loop));
  }
  tree_ = EdgeTree(std::move(boxes));
}

template <class IsKnown, class Edge>
void Outlines::visit(const Loop& loop, const IsKnown& isKnown, const Edge& edge, size_t level, size_t group) {
  size_t first = group * fan, end = first + fan;
  for (size_t i = 0; i < level; ++i) first *= fan, end *= fan;
  end = std::min(end, loop.edges());
  if (isKnown(loop.levels[level][group], loop.points[first], loop.points[end])) return;
  for (size_t i = first; level == 0 && i < end; ++i) edge(loop.points[i], loop.points[i + 1]);
  for (size_t i = group * fan; level > 0 && i < std::min((group + 1) * fan, loop.levels[level - 1].size()); ++i)
    visit(loop, isKnown, edge, level - 1, i);
}

template <class Turn>
int Outlines::turns(const OdGePoint2d& point, const Turn& turn) const {
  int turns = 0;
  const auto isKnown = [&](const OdGeExtents2d& box, const OdGePoint2d& first, const OdGePoint2d& last) {
    if (point.x > box.maxPoint.x || point.y >= box.maxPoint.y || point.y < box.minPoint.y) return true;  // none
    if (point.x >= box.minPoint.x) return false;
    turns += int(last.y > point.y) - int(first.y > point.y);
    return true;
  };
  const auto edge = [&](const OdGePoint2d& from, const OdGePoint2d& to) { turns += turn(from, to); };
  tree_.visit({point, point}, [&](int i) {
    const Loop& loop = loops_[size_t(i)];
    visit(loop, isKnown, edge, loop.levels.size() - 1, 0);
  });
  return turns;
}

int Outlines::turnsAround(const OdGePoint2d& point) const {
  return turns(point, [&](const OdGePoint2d& from, const OdGePoint2d& to) { return turnAround(point, from, to); });
}

bool Outlines::hold(const OdGePoint2d& point) const {
  return turns(point,
               [&](const OdGePoint2d& from, const OdGePoint2d& to) { return int(isPassedBy(from, to, point)); }) %
         2;
}

SegmentParts Outlines::partsInside(const OdGePoint2d& from, const OdGePoint2d& to) const {
  if ((to - from).lengthSqrd() == 0) return hold(from) ? SegmentParts{{0, 1}} : SegmentParts();
  Passages passages(from, to);
  const auto liesAside = [&](const OdGeExtents2d& box, const OdGePoint2d&, const OdGePoint2d&) {
    const auto& [low, high] = box;
    const double sides[] = {passages.beside(low), passages.beside({high.x, low.y}), passages.beside(high),
                            passages.beside({low.x, high.y})};
    const auto [least, most] = std::ranges::minmax(sides);
    const double rounding = 1e-9 * (most - least);
    return least > rounding || most < -rounding;
  };
  const auto edge = [&](const OdGePoint2d& start, const OdGePoint2d& end) { passages.add(start, end); };
  for (const Loop& loop : loops_) visit(loop, liesAside, edge, loop.levels.size() - 1, 0);
  return passages.partsInside();
}
