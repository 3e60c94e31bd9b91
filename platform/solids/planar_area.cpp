#include "solids/planar_area.h"

#include <map>
#include <set>

#include "geometry/arc2d.h"
#include "geometry/edge_tree.h"
#include "geometry/interrupt_poll.h"
#include "geometry/intersect2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/point_in_loop.h"

namespace {

constexpr double largestGap = 1e-4;  // a loop that leaves more isn't closed

double largestCoordinate(const PlanarArea& area) {
  double size = 0;
  for (const auto& loop : area.loops) {
    for (const auto& edge : loop) {
      const OdGeBoundBlock2d box = edge->orthoBoundBlock();
      for (OdGePoint2d p : {box.minPoint, box.maxPoint}) size = std::max({size, std::abs(p.x), std::abs(p.y)});
    }
  }
  return size;
}

OdGePoint2d startOf(const OdGeCurve2d& edge) { return edge.evalPoint(edge.getInterval().lowerBound()); }
OdGePoint2d endOf(const OdGeCurve2d& edge) { return edge.evalPoint(edge.getInterval().upperBound()); }
double middleOf(const OdGeCurve2d& edge) {
  return (edge.getInterval().lowerBound() + edge.getInterval().upperBound()) / 2;
}

// Numbered boxes: of thousands most lie far from what is asked.
class Boxes {
 public:
  void add(const OdGeExtents2d& box) { all_.push_back({box, int(all_.size())}); }
  void arrange() {
    if (all_.size() > few) tree_ = EdgeTree(all_);
  }
  // The numbers of those that touch a place, in order, until `see` gives true.
  template <class See>
  bool anyNear(const OdGeBoundBlock2d& place, See&& see) const {
    if (all_.size() <= few) {
      return std::ranges::any_of(all_, [&](const EdgeTree::Entry& one) {
        return !place.isDisjoint({one.box.minPoint, one.box.maxPoint}) && see(size_t(one.index));
      });
    }
    std::vector<int> found;
    tree_.visit(place, [&](int index) { found.push_back(index); });
    std::ranges::sort(found);
    return std::ranges::any_of(found, [&](int index) { return see(size_t(index)); });
  }

 private:
  static constexpr size_t few = 32;
  std::vector<EdgeTree::Entry> all_;
  EdgeTree tree_;
};

// An area with the boxes around its edges.
class Boxed {
 public:
  Boxed(const PlanarArea& area, double weld) : area_(&area) {
    const OdGeVector2d margin(weld, weld);
    for (const auto& loop : area.loops) {
      for (int i = 0; i < loop.length(); ++i) {
        const OdGeBoundBlock2d own = loop[i]->orthoBoundBlock();
        OdGeExtents2d box(own.minPoint - margin, own.maxPoint + margin);
        edges_.push_back({loop[i].get(), loop[(i + 1) % loop.length()].get()});
        box.addPoint(startOf(*edges_.back().next));
        boxes_.add(box), box_.addExt(box);
      }
    }
    boxes_.arrange();
  }

  const PlanarArea& area() const { return *area_; }
  const OdGeExtents2d& box() const { return box_; }
  // Edges near a place, until `see` gives true.
  template <class See>
  bool anyNear(const OdGeBoundBlock2d& place, See&& see) const {
    return boxes_.anyNear(place, [&](size_t i) { return see(*edges_[i].edge); });
  }
  // Either answer for a point on an edge. Counts what a ray to the right crosses.
  bool holds(OdGePoint2d point) const {
    if (!box_.isValid() || point.x > box_.maxPoint.x) return false;
    bool inside = false;
    boxes_.anyNear({point, {box_.maxPoint.x, point.y}}, [&](size_t i) {
      PointInLoop withNext(point), next(point);  // what is left is the edge with the way to the next one
      withNext.add(*edges_[i].edge), withNext.add(*edges_[i].next), next.add(*edges_[i].next);
      inside ^= withNext.isInside() != next.isInside();
      return false;
    });
    return inside;
  }

 private:
  struct Edge {
    const OdGeCurve2d *edge, *next;
  };
  const PlanarArea* area_;
  std::vector<Edge> edges_;
  Boxes boxes_;
  OdGeExtents2d box_;
};

// How a piece of one area's boundary lies to the other area.
enum class Side { inside, outside, along, against };

Side sideOf(const OdGeCurve2d& piece, const Boxed& other, double weld) {
  OdGeVector2d direction, otherDirection;
  const OdGePoint2d middle = piece.evaluate(middleOf(piece), 1, &direction);
  const bool isShared = other.anyNear({middle, middle}, [&](const OdGeCurve2d& edge) {
    return edge.evaluate(edge.closestParamTo(middle), 1, &otherDirection).distanceTo(middle) <= weld;
  });
  if (isShared) return direction.dotProduct(otherDirection) > 0 ? Side::along : Side::against;
  return other.holds(middle) ? Side::inside : Side::outside;
}

// The boundary of an area, cut wherever it meets that of another one or runs together with it. `others(box, see)` shows
// the edges of those near a box.
template <class Others>
OdArray<OdGeCurve2dPtr> cutBy(const PlanarArea& area, Others&& others, double weld) {
  OdArray<OdGeCurve2dPtr> pieces;
  OdArray<OdGeMeeting2d> meetings;
  for (const auto& loop : area.loops) {
    for (const auto& edge : loop) {
      const OdGeInterval range = edge->getInterval();
      std::vector<double> cuts = {range.lowerBound(), range.upperBound()};
      const auto cutAt = [&](const OdGeCurve2d& otherEdge) {
        meetings.clear();
        intersect(*edge, otherEdge, OdGeTol(weld), meetings);
        for (const OdGeMeeting2d& meeting : meetings) cuts.push_back(meeting.t1);
        for (OdGePoint2d p : {startOf(otherEdge), endOf(otherEdge)}) {
          const double t = edge->closestParamTo(p);
          if (edge->evalPoint(t).distanceTo(p) <= weld) cuts.push_back(t);
        }
        return false;
      };
      others(edge->orthoBoundBlock(), cutAt);
      std::sort(cuts.begin(), cuts.end());
      double from = cuts.front();
      for (double to : cuts) {
        if (to <= from || edge->length(from, to) <= weld) continue;
        if (range.upperBound() > to && edge->length(to, range.upperBound()) <= weld) to = range.upperBound();
        pieces.append(edge->trimmed(from, to));
        from = to;
      }
    }
  }
  return pieces;
}

// A point just left of an edge, not at its middle: drawings like to touch there.
OdGePoint2d besides(const OdGeCurve2d& edge, double distance) {
  const OdGeInterval range = edge.getInterval();
  OdGeVector2d direction;
  const OdGePoint2d place = edge.evaluate(range.lowerBound() + 0.4142 * range.length(), 1, &direction);
  return place + OdGeVector2d(-direction.y, direction.x).normal() * distance;
}

double signedArea(const PlanarArea::Loop& loop) {
  const OdGePoint2d from = startOf(*loop.first());
  double area = 0;
  for (const auto& edge : loop) area += edge->sweptArea(from);
  return area;
}

// One edge where two follow each other on the same line or circle.
OdGeCurve2dPtr joined(const OdGeCurve2d& a, const OdGeCurve2d& b, double weld) {
  if (a.type() == OdGeType::lineSeg && b.type() == OdGeType::lineSeg) {
    const OdGeLineSeg2d whole(startOf(a), endOf(b));
    const bool isStraight = a.firstDeriv(0).dotProduct(b.firstDeriv(0)) > 0 && whole.distanceTo(endOf(a)) <= weld;
    return isStraight ? whole.copy() : nullptr;
  }
  if (a.type() != OdGeType::circArc || b.type() != OdGeType::circArc) return nullptr;
  const auto &arc = static_cast<const OdGeCircArc2d&>(a), &next = static_cast<const OdGeCircArc2d&>(b);
  const double sweep = arc.endAng() - arc.startAng() + next.endAng() - next.startAng();
  if (arc.isClockWise() != next.isClockWise() || std::abs(arc.radius() - next.radius()) > weld ||
      arc.center().distanceTo(next.center()) > weld || sweep > Oda2PI + 1e-9) {
    return nullptr;
  }
  auto whole = std::make_unique<OdGeCircArc2d>(arc);
  whole->setAngles(arc.startAng(), arc.startAng() + std::min(sweep, Oda2PI));
  return whole;
}

void joinEdges(PlanarArea::Loop& loop, double weld) {
  for (int i = 0; i < loop.length() && loop.length() > 1;) {
    const int next = (i + 1) % loop.length();
    if (OdGeCurve2dPtr whole = joined(*loop[i], *loop[next], weld)) {
      loop[i] = std::move(whole);
      loop.erase(loop.begin() + next);
      if (next == 0) break;
    } else {
      ++i;
    }
  }
}

void reverse(PlanarArea::Loop& loop) {
  std::reverse(loop.begin(), loop.end());
  for (auto& edge : loop) edge->reverseParam();
}

}  // namespace

double weldDistance(const PlanarArea& area) {
  double weld = std::max(1e-8, 1e-12 * largestCoordinate(area));
  for (const auto& loop : area.loops)  // where bodies were cut the edges leave small gaps
    for (int i = 0; i < loop.length(); ++i)
      if (const double gap = endOf(*loop[i]).distanceTo(startOf(*loop[(i + 1) % loop.length()])); gap < largestGap)
        weld = std::max(weld, 2 * gap);
  return weld;
}

std::optional<PlanarArea> combined(const PlanarArea& a, const PlanarArea& b, AreaOperation operation) {
  const PlanarArea* const both[] = {&a, &b};
  return combined(both, [&](const std::vector<size_t>& over) {
    if (operation == AreaOperation::unite) return !over.empty();
    return operation == AreaOperation::intersect ? over.size() == 2 : over.size() == 1 && over[0] == 0;
  });
}

std::optional<PlanarArea> combined(std::span<const PlanarArea* const> areas,
                                   const std::function<bool(const std::vector<size_t>&)>& isFilled) try {
  double weld = 0;
  for (const PlanarArea* area : areas) weld = std::max(weld, weldDistance(*area));
  std::vector<Boxed> boxed;
  boxed.reserve(areas.size());
  Boxes around;
  for (const PlanarArea* area : areas) around.add(boxed.emplace_back(*area, weld).box());
  around.arrange();
  const auto over = [&](OdGePoint2d point) {
    std::vector<size_t> found;
    around.anyNear({point, point}, [&](size_t i) {
      if (boxed[i].holds(point)) found.push_back(i);
      return false;
    });
    return found;
  };

  // The new boundary: pieces with what is filled on one side only. Of those that run together the first one stays.
  InterruptPoll poll(nullptr);
  OdGeHatchBuilder builder(true, 0, 5 * weld);  // ends meet within a fifth of a pixel
  for (size_t i = 0; i < areas.size(); ++i) {
    const auto others = [&](const OdGeBoundBlock2d& place, const auto& see) {
      poll();
      around.anyNear(place, [&](size_t k) { return k != i && boxed[k].anyNear(place, see); });
    };
    for (const auto& piece : cutBy(*areas[i], others, weld)) {
      poll();
      const OdGePoint2d middle = piece->evalPoint(middleOf(*piece));
      std::vector<size_t> left, right;
      const bool isThere = around.anyNear({middle, middle}, [&](size_t k) {
        const Side side = k == i ? Side::along : sideOf(*piece, boxed[k], weld);
        if (side == Side::inside || side == Side::along) left.push_back(k);
        if (side == Side::inside || side == Side::against) right.push_back(k);
        return k < i && (side == Side::along || side == Side::against);
      });
      if (!isThere && isFilled(left) != isFilled(right)) builder.addCurve(*piece);
    }
  }
  if (!builder.evaluateHatch()) return std::nullopt;

  // The cells that are filled, each an outline with its holes.
  PlanarArea result;
  for (OdGeHatchLoop& cell : builder.getLoops()) {
    poll();
    if (signedArea(cell.edges) < 0) reverse(cell.edges);
    const auto longest = std::max_element(cell.edges.begin(), cell.edges.end(),
                                          [](const auto& p, const auto& q) { return p->length() < q->length(); });
    const OdGePoint2d inside = besides(**longest, std::max(4 * weld, (*longest)->length() * 1e-5));
    if (!isFilled(over(inside))) continue;
    OdArray<OdGeHatchLoop> found;
    builder.getLoops(inside, found);
    for (OdGeHatchLoop& loop : found) {
      if (loop.level > 1) continue;  // an island in an island is a cell of its own
      const bool isHole = loop.level == 1;
      if ((signedArea(loop.edges) > 0) == isHole) reverse(loop.edges);
      joinEdges(loop.edges, weld);
      result.loops.push_back(std::move(loop.edges));
    }
  }
  return result;
} catch (const Interrupted&) {
  return std::nullopt;
}

static AreaMoments momentsOf(const PlanarArea::Loop& loop, OdGePoint2d from) {
  // Gauss: exact for what polynomials of degree 15 hold, and more than fine enough for arcs in pieces.
  constexpr double places[] = {0.1834346424956498, 0.5255324099163290, 0.7966664774136267, 0.9602898564975363};
  constexpr double weights[] = {0.3626837833783620, 0.3137066458778873, 0.2223810344533745, 0.1012285362903763};
  constexpr int parts = 8;
  AreaMoments sum;
  if (loop.isEmpty()) return sum;
  // Measured from a point of the loop: far from it little would be left of the numbers, and gaps of a rounding would
  // count.
  const OdGePoint2d near = startOf(*loop.first());
  for (const auto& edge : loop) {
    OdGeDoubleArray stops;
    if (edge->type() == OdGeType::nurbCurve) {
      stops = static_cast<const OdGeNurbCurve2d&>(*edge).knots().distinct();
    } else {
      stops = {edge->getInterval().lowerBound(), edge->getInterval().upperBound()};
    }
    const int perStop = edge->type() == OdGeType::lineSeg ? 1 : parts;
    for (int i = 0; i + 1 < stops.length(); ++i) {
      const double step = (stops[i + 1] - stops[i]) / perStop;
      for (int part = 0; part < perStop; ++part) {
        const double middle = stops[i] + step * (part + 0.5);
        for (int k = 0; k < 8; ++k) {
          OdGeVector2d d;
          const OdGeVector2d p = edge->evaluate(middle + (k % 2 ? 1 : -1) * places[k / 2] * step / 2, 1, &d) - near;
          const double dx = d.x * weights[k / 2] * step / 2, dy = d.y * weights[k / 2] * step / 2;
          sum.area += (p.x * dy - p.y * dx) / 2;
          sum.x += p.x * p.x / 2 * dy;
          sum.y -= p.y * p.y / 2 * dx;
          sum.xx += p.x * p.x * p.x / 3 * dy;
          sum.yy -= p.y * p.y * p.y / 3 * dx;
          sum.xy += p.x * p.x * p.y / 2 * dy;
        }
      }
    }
  }
  const OdGeVector2d to = near - from;
  sum.xx += to.x * (2 * sum.x + to.x * sum.area);
  sum.yy += to.y * (2 * sum.y + to.y * sum.area);
  sum.xy += to.x * sum.y + to.y * sum.x + to.x * to.y * sum.area;
  sum.x += to.x * sum.area, sum.y += to.y * sum.area;
  return sum;
}

AreaMoments momentsOf(const PlanarArea& area, OdGePoint2d from) {
  AreaMoments sum;
  for (const auto& loop : area.loops) {
    const AreaMoments one = momentsOf(loop, from);
    sum.area += one.area, sum.x += one.x, sum.y += one.y;
    sum.xx += one.xx, sum.yy += one.yy, sum.xy += one.xy;
  }
  return sum;
}

// The new boundary is that of each area where it lies outside of all others, and once what several have in common.
double unitedArea(const std::vector<PlanarArea>& areas) {
  struct Part {
    Boxed area;
    double size;
    OdGeExtents2d box;
  };
  std::vector<Part> parts;
  std::set<std::array<double, 6>> known;  // copies in one place would all meet each other
  double weld = 0;
  for (const PlanarArea& area : areas) weld = std::max(weld, weldDistance(area));
  for (const PlanarArea& area : areas) {
    const AreaMoments moments = momentsOf(area);
    if (!known.insert({moments.area, moments.x, moments.y, moments.xx, moments.yy, moments.xy}).second) continue;
    OdGeExtents2d box;
    for (const auto& loop : area.loops) {
      for (const auto& edge : loop) {
        const OdGeBoundBlock2d own = edge->orthoBoundBlock();
        box.addPoint(own.minPoint), box.addPoint(own.maxPoint);
      }
    }
    parts.push_back({Boxed(area, weld), moments.area, box});
  }
  std::ranges::sort(parts, {}, [](const Part& part) { return part.box.minPoint.x; });

  std::vector<std::vector<size_t>> met(parts.size());
  std::multimap<double, size_t> open;  // those that reach as far as the one at hand, by their right side
  for (size_t i = 0; i < parts.size(); ++i) {
    open.erase(open.begin(), open.lower_bound(parts[i].box.minPoint.x - weld));
    for (const auto& [right, other] : open) {
      const OdGeExtents2d &a = parts[i].box, &b = parts[other].box;
      if (a.minPoint.y > b.maxPoint.y + weld || b.minPoint.y > a.maxPoint.y + weld) continue;
      met[i].push_back(other), met[other].push_back(i);
    }
    open.emplace(parts[i].box.maxPoint.x, i);
  }

  double sum = 0;
  const OdGePoint2d from = parts.empty() ? OdGePoint2d() : parts.front().box.minPoint;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (met[i].empty()) {
      sum += parts[i].size;
      continue;
    }
    std::ranges::sort(met[i], std::greater(), [&](size_t other) { return parts[other].size; });  // they hide the most
    std::vector<const Boxed*> others;
    for (size_t other : met[i]) others.push_back(&parts[other].area);
    const auto near = [&](const OdGeBoundBlock2d& place, const auto& see) {
      for (const Boxed* other : others) other->anyNear(place, see);
    };
    for (const auto& piece : cutBy(parts[i].area.area(), near, weld)) {
      const bool isHidden = std::ranges::any_of(met[i], [&](size_t other) {
        const Side side = sideOf(*piece, parts[other].area, weld);
        return side == Side::inside || side == Side::against || (side == Side::along && other < i);
      });
      if (!isHidden) sum += piece->sweptArea(from);
    }
  }
  return sum;
}
