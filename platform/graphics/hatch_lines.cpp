#include "graphics/hatch_lines.h"

#include <map>
#include <numeric>

#include "geometry/bulge.h"
#include "geometry/clip_boundary.h"
#include "geometry/edge_tree.h"
#include "geometry/polygon.h"

namespace {

struct Crossing {
  double along;
  size_t loop;
};

// One family of parallel hatch lines, intersected with all loops. Coordinates are along and across the lines.
class Family {
 public:
  Family(const HatchFamily& family, size_t most) : family_(family), most_(most) {
    along_ = {std::cos(family.angle), std::sin(family.angle)};
    across_ = along_.perpVector();
    spacing_ = family.offset.dotProduct(across_);
    shift_ = family.offset.dotProduct(along_);
    base_ = flat(family.base);
  }

  bool cut(const std::vector<HatchLoop>& loops) {
    for (size_t i = 0; i < loops.size(); ++i) {
      const auto& edges = loops[i].edges;
      for (size_t e = 0; e < edges.size(); ++e) {
        OdGePoint2d from = flat(edges[e].start), to = flat(edges[(e + 1) % edges.size()].start);
        bool fits = edges[e].isArc ? cutArc(edges[e], from, to, i) : cutPiece(from, to, i, [&](double y) {
          return from.x + (to.x - from.x) * ((y - from.y) / (to.y - from.y));
        });
        if (!fits) return false;
      }
    }
    return true;
  }

  // Finds the parts of each line that are inside, and applies the dash pattern.
  bool draw(const std::vector<HatchLoop>& loops, HatchIslands islands, std::vector<HatchSegment>& lines) {
    std::vector<bool> inside(loops.size());
    for (auto& [number, crossings] : rows_) {
      std::sort(crossings.begin(), crossings.end(), [](auto& a, auto& b) { return a.along < b.along; });
      inside.assign(loops.size(), false);
      int depth = 0, texts = 0;
      std::optional<double> start;
      for (const Crossing& crossing : crossings) {
        inside[crossing.loop] = !inside[crossing.loop];
        (loops[crossing.loop].isText ? texts : depth) += inside[crossing.loop] ? 1 : -1;
        const bool isIn = isFilled(islands, depth, texts);
        if (isIn && !start) start = crossing.along;
        if (isIn || !start) continue;
        if (!dashes(number, *start, crossing.along, lines)) return false;
        start.reset();
      }
    }
    return true;
  }

 private:
  OdGePoint2d flat(OdGePoint2d p) const { return {p.asVector().dotProduct(along_), p.asVector().dotProduct(across_)}; }
  OdGePoint2d point(double along, double across) const {
    return OdGePoint2d::kOrigin + along_ * along + across_ * across;
  }
  double heightOf(int64_t row) const { return base_.y + double(row) * spacing_; }

  // Adds the intersections of an edge with the lines between two heights. An end that is exactly on a line counts for
  // only one of its two edges.
  template <class Along>
  bool cutPiece(OdGePoint2d from, OdGePoint2d to, size_t loop, Along along) {
    double low = std::min(from.y, to.y), high = std::max(from.y, to.y);
    double first = (low - base_.y) / spacing_, last = (high - base_.y) / spacing_;
    if (first > last) std::swap(first, last);
    // Further lines couldn't be distinguished.
    if (!(last - first <= double(most_) && first > -1e15 && last < 1e15)) return false;
    for (int64_t row = int64_t(std::floor(first)); row <= int64_t(std::ceil(last)); ++row) {
      double y = heightOf(row);
      if ((from.y <= y) == (to.y <= y)) continue;
      rows_[row].push_back({along(y), loop});
      if (++count_ > 2 * most_) return false;
    }
    return true;
  }

  bool cutArc(const HatchLoop::Edge& edge, OdGePoint2d start, OdGePoint2d end, size_t loop) {
    OdGePoint2d center = flat(edge.center);
    OdGeVector2d a(edge.a.dotProduct(along_), edge.a.dotProduct(across_));
    OdGeVector2d b(edge.b.dotProduct(along_), edge.b.dotProduct(across_));
    double reach = std::hypot(a.y, b.y), top = std::atan2(b.y, a.y);  // height = center + reach · cos(t - top)
    auto at = [&](double t) { return center + a * std::cos(t) + b * std::sin(t); };

    // Split the arc into monotonic parts.
    double direction = edge.to >= edge.from ? 1 : -1, t = edge.from;
    OdGePoint2d from = start;
    while (true) {
      double turns = (t - top) / OdaPI,
             next = (direction > 0 ? std::floor(turns + 1e-9) + 1 : std::ceil(turns - 1e-9) - 1);
      double stop = top + next * OdaPI;
      bool isLast = (edge.to - stop) * direction <= 0;
      if (isLast) stop = edge.to;
      OdGePoint2d to = isLast ? end : at(stop);
      double middle = (t + stop) / 2;
      bool fits = cutPiece(from, to, loop, [&](double y) {
        double bend = std::acos(std::clamp((y - center.y) / reach, -1.0, 1.0));
        // Of the two points at this height choose the one in this part.
        double one = top + bend, other = top - bend;
        auto distance = [&](double s) { return std::abs(std::remainder(s - middle, Oda2PI)); };
        return at(distance(one) < distance(other) ? one : other).x;
      });
      if (!fits) return false;
      if (isLast) return true;
      t = stop;
      from = to;
    }
  }

  bool dashes(int64_t row, double from, double to, std::vector<HatchSegment>& lines) const {
    double y = heightOf(row), period = 0;
    for (double dash : family_.dashes) period += std::abs(dash);
    if (!(period > 0)) {
      lines.push_back({point(from, y), point(to, y)});
      return lines.size() <= most_;
    }
    // Only gaps: draws nothing.
    if (std::ranges::all_of(family_.dashes, [](double dash) { return dash < 0; })) return true;
    double origin = base_.x + double(row) * shift_, phase = std::fmod(from - origin, period);
    if (phase < 0) phase += period;
    const double turns = (to - from + phase) / period;
    if (!(turns <= double(most_))) return false;
    for (int64_t turn = 0; turn <= int64_t(turns); ++turn) {
      const double start = from - phase + double(turn) * period;
      double at = start;
      for (double dash : family_.dashes) {
        double next = at + std::abs(dash);
        if (dash >= 0 && next >= from && at <= to && (dash == 0 || std::min(next, to) > std::max(at, from))) {
          lines.push_back({point(std::max(at, from), y), point(std::min(next, to), y)});
        }
        at = next;
      }
      if (lines.size() > most_) return false;
    }
    return true;
  }

  const HatchFamily& family_;
  size_t most_, count_ = 0;
  OdGeVector2d along_, across_;
  OdGePoint2d base_;
  double spacing_, shift_;
  std::map<int64_t, std::vector<Crossing>> rows_;
};

}  // namespace

void HatchLoop::addArc(OdGePoint2d start, OdGePoint2d center, OdGeVector2d a, OdGeVector2d b, double from, double to) {
  if (std::abs(from) + std::abs(to) > 100) {  // damaged files may contain such angles
    const double sweep = std::clamp(to - from, -Oda2PI, Oda2PI);
    from = std::fmod(from, Oda2PI);
    to = from + sweep;
  }
  edges.push_back({start, true, center, a, b, from, to});
}

void HatchLoop::addBulge(OdGePoint2d start, OdGePoint2d end, double bulge) {
  OdGeVector2d chord = end - start;
  if (isStraight(bulge) || chord.isZeroLength()) return addLine(start);
  OdGePoint2d center = start + chord * 0.5 + chord.perpVector() * ((1 - bulge * bulge) / (4 * bulge));
  OdGeVector2d a = start - center;
  addArc(start, center, a, a.perpVector(), 0, 4 * std::atan(bulge));
}

OdGePoint2dArray HatchLoop::points(double deviation) const {
  OdGePoint2dArray all;
  for (const Edge& edge : edges) {
    all.push_back(edge.start);
    if (!edge.isArc) continue;
    double radius = std::max(edge.a.length(), edge.b.length());
    double step = deviation < radius ? 2 * std::acos(1 - deviation / radius) : OdaPI2;
    int chords = std::clamp(int(std::ceil(std::abs(edge.to - edge.from) / std::min(step, OdaPI / 8))), 1, 2048);
    for (int i = 1; i < chords; ++i) {
      double t = edge.from + (edge.to - edge.from) * i / chords;
      all.push_back(edge.center + edge.a * std::cos(t) + edge.b * std::sin(t));
    }
  }
  return all;
}

OdGeExtents2d HatchLoop::box() const {
  OdGeExtents2d box;
  for (const Edge& edge : edges) {
    box.addPoint(edge.start);
    if (!edge.isArc) continue;
    // Extreme points in x and y, if they are on the arc.
    double low = std::min(edge.from, edge.to), high = std::max(edge.from, edge.to);
    for (double top : {std::atan2(edge.b.x, edge.a.x), std::atan2(edge.b.y, edge.a.y)}) {
      for (double t = top + std::ceil((low - top) / OdaPI) * OdaPI; t <= high; t += OdaPI) {
        box.addPoint(edge.center + edge.a * std::cos(t) + edge.b * std::sin(t));
      }
    }
  }
  return box;
}

double HatchLoop::area() const {
  double sum = 0;
  for (size_t i = 0; i < edges.size(); ++i) {
    const Edge& edge = edges[i];  // relative to the first corner, for precision
    const OdGePoint2d near = edges[0].start;
    const OdGeVector2d from = edge.start - near, to = edges[(i + 1) % edges.size()].start - near;
    if (!edge.isArc) {
      sum += from.crossProduct(to);
    } else {  // area swept by the ray from that corner
      const OdGeVector2d c = edge.center - near;
      sum += c.crossProduct(to - from) + edge.a.crossProduct(edge.b) * (edge.to - edge.from);
    }
  }
  return sum / 2;
}

bool fillWithLines(const std::vector<HatchLoop>& loops, HatchIslands islands, const std::vector<HatchFamily>& families,
                   size_t most, std::vector<HatchSegment>& lines) {
  for (const HatchFamily& family : families) {
    Family rows(family, most);
    if (!rows.cut(loops) || !rows.draw(loops, islands, lines)) return false;
  }
  return true;
}

namespace {

OdGePoint2dArray polygonOf(const HatchLoop& loop, double precision) {
  const OdGeExtents2d box = loop.box();
  return loop.points((box.maxPoint - box.minPoint).length() * precision);
}

// A point well inside the polygon, away from its edges: loops often touch each other at corners.
OdGePoint2d pointIn(const OdGePoint2dArray& polygon) {
  OdGeExtents2d box;
  for (OdGePoint2d p : polygon) box.addPoint(p);
  OdGePoint2d best = polygon[0];
  double widest = 0;
  for (double part : {0.4871, 0.2369, 0.7513}) {
    const double y = box.minPoint.y + part * (box.maxPoint.y - box.minPoint.y);
    std::vector<double> crossings;
    for (size_t i = 0, k = polygon.size() - 1; i < polygon.size(); k = i++) {
      const OdGePoint2d a = polygon[i], b = polygon[k];
      if ((a.y <= y) != (b.y <= y)) crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
    }
    std::sort(crossings.begin(), crossings.end());
    for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
      const double width = crossings[i + 1] - crossings[i];
      if (width > widest) {
        widest = width;
        best = {crossings[i] + width / 2, y};
      }
    }
  }
  return best;
}

// Finds the loop that directly contains each loop; ignores text boxes.
class Nesting {
 public:
  explicit Nesting(const std::vector<HatchLoop>& loops) : loops_(loops), polygons_(loops.size()) {
    std::vector<EdgeTree::Entry> entries;
    for (size_t i = 0; i < loops.size(); ++i) {
      areas_.push_back(std::abs(loops[i].area()));
      if (!loops[i].isText && !loops[i].edges.empty()) entries.push_back({loops[i].box(), int(i)});
    }
    tree_ = EdgeTree(std::move(entries));
  }
  int parentOf(size_t loop) {  // -1 if there is none
    if (loops_[loop].edges.empty()) return -1;
    const OdGePoint2d point = pointIn(polygon(loop));
    int parent = -1;
    tree_.visit({point, point}, [&](int i) {
      const bool isNearer = areas_[i] > areas_[loop] && (parent < 0 || areas_[i] < areas_[parent]);
      if (isNearer && isInside(polygon(i), point)) parent = i;
    });
    return parent;
  }

 private:
  const OdGePoint2dArray& polygon(size_t loop) {
    if (polygons_[loop].empty()) polygons_[loop] = polygonOf(loops_[loop], 1e-3);
    return polygons_[loop];
  }

  const std::vector<HatchLoop>& loops_;
  std::vector<OdGePoint2dArray> polygons_;
  std::vector<double> areas_;
  EdgeTree tree_;
};

}  // namespace

static bool areTwins(const HatchLoop& a, const HatchLoop& b) {
  const auto near = [](OdGePoint2d p, OdGePoint2d q) {
    return p.distanceTo(q) <= 1e-9 + 1e-14 * (std::abs(p.x) + std::abs(p.y));
  };
  return !a.isText && !b.isText && !a.edges.empty() &&
         std::equal(a.edges.begin(), a.edges.end(), b.edges.begin(), b.edges.end(), [&](const auto& e, const auto& f) {
           return near(e.start, f.start) && e.isArc == f.isArc &&
                  (!e.isArc || (near(e.center, f.center) && std::abs(e.to - e.from - (f.to - f.from)) <= 1e-9));
         });
}

static std::vector<HatchLoop> without(std::vector<HatchLoop> loops, const std::vector<bool>& isDropped) {
  size_t kept = 0;
  for (size_t i = 0; i < loops.size(); ++i) {
    if (!isDropped[i] && kept++ != i) loops[kept - 1] = std::move(loops[i]);
  }
  loops.resize(kept);
  return loops;
}

// Pairs of identical loops. Of three identical ones pairs the first two.
static std::vector<std::pair<size_t, size_t>> twinsAmong(const std::vector<HatchLoop>& loops) {
  const auto left = [&](size_t i) { return loops[i].edges.empty() ? 0 : loops[i].edges[0].start.x; };
  std::vector<size_t> order(loops.size());
  std::iota(order.begin(), order.end(), size_t(0));
  std::sort(order.begin(), order.end(), [&](size_t a, size_t b) { return left(a) < left(b); });
  std::vector<bool> isPaired(loops.size());
  std::vector<std::pair<size_t, size_t>> pairs;
  for (size_t i = 0; i < order.size(); ++i) {
    const double last = left(order[i]) + 1e-9 * std::max(std::abs(left(order[i])), 1.0);
    for (size_t k = i + 1; k < order.size() && left(order[k]) <= last && !isPaired[order[i]]; ++k) {
      if (isPaired[order[k]] || !areTwins(loops[order[i]], loops[order[k]])) continue;
      isPaired[order[i]] = isPaired[order[k]] = true;
      pairs.emplace_back(order[i], order[k]);
    }
  }
  return pairs;
}

std::vector<HatchLoop> withoutTwins(std::vector<HatchLoop> loops) {
  std::vector<bool> isDropped(loops.size());
  for (auto [one, other] : twinsAmong(loops)) isDropped[one] = isDropped[other] = true;
  return without(std::move(loops), isDropped);
}

std::vector<HatchLoop> edgesOfPickedAreas(std::vector<HatchLoop> loops) {
  // Of the loops found for one picked point, the largest is the outer boundary and the others are islands.
  std::map<int, size_t> largest;
  for (size_t i = 0; i < loops.size(); ++i) {
    if (!loops[i].pick || loops[i].isText) continue;
    const auto [known, isFirst] = largest.emplace(loops[i].pick, i);
    if (!isFirst && std::abs(loops[i].area()) > std::abs(loops[known->second].area())) known->second = i;
  }
  std::vector<bool> isFilled(loops.size()), isDropped(loops.size());
  for (auto [pick, loop] : largest) isFilled[loop] = true;
  for (auto [one, other] : twinsAmong(loops)) {  // an island of one area that is also the outline of another
    isFilled[one] = isFilled[one] || isFilled[other];
    isDropped[other] = true;
  }
  std::vector<HatchLoop> single;
  std::vector<bool> isSingleFilled;
  for (size_t i = 0; i < loops.size(); ++i)
    if (!isDropped[i]) {
      single.push_back(std::move(loops[i]));
      isSingleFilled.push_back(isFilled[i]);
    }
  Nesting nesting(single);
  std::vector<int> parents;
  for (size_t i = 0; i < single.size(); ++i) {
    parents.push_back(nesting.parentOf(i));
    if (!single[i].pick && parents[i] < 0) isSingleFilled[i] = true;
  }
  isDropped.assign(single.size(), false);
  for (size_t i = 0; i < single.size(); ++i) {
    const bool isFilledAround = parents[i] >= 0 && isSingleFilled[size_t(parents[i])];
    isDropped[i] = !single[i].isText && isSingleFilled[i] == isFilledAround;
  }
  return without(std::move(single), isDropped);
}

static double signedAreaOf(const OdGePoint2dArray& polygon) {
  double sum = 0;
  for (size_t i = 1; i + 1 < polygon.size(); ++i) {
    sum += (polygon[i] - polygon[0]).crossProduct(polygon[i + 1] - polygon[0]);
  }
  return sum / 2;
}
static double areaOf(const OdGePoint2dArray& polygon) { return std::abs(signedAreaOf(polygon)); }
static OdGeExtents2d boxOf(const OdGePoint2dArray& polygon) {
  OdGeExtents2d box;
  for (OdGePoint2d p : polygon) box.addPoint(p);
  return box;
}
static bool overlap(const OdGeExtents2d& a, const OdGeExtents2d& b) {
  return a.minPoint.x < b.maxPoint.x && b.minPoint.x < a.maxPoint.x && a.minPoint.y < b.maxPoint.y &&
         b.minPoint.y < a.maxPoint.y;
}

// Subtracts `other` from a convex polygon; returns convex pieces.
static std::vector<OdGePoint2dArray> outsideOf(OdGePoint2dArray polygon, const OdGePoint2dArray& other) {
  std::vector<OdGePoint2dArray> parts;
  const double turn = signedAreaOf(other) < 0 ? -1 : 1, least = areaOf(polygon) * 1e-9;
  for (size_t i = 0; i < other.size() && polygon.size() > 2; ++i) {
    const OdGeVector2d edge = (other[(i + 1) % other.size()] - other[i]) * turn;
    OdGePoint2dArray inside, outside;
    for (size_t k = 0; k < polygon.size(); ++k) {
      const OdGePoint2d from = polygon[k], to = polygon[(k + 1) % polygon.size()];
      const double here = edge.crossProduct(from - other[i]), there = edge.crossProduct(to - other[i]);
      (here < 0 ? outside : inside).push_back(from);
      if ((here < 0) == (there < 0)) continue;
      const OdGePoint2d crossing = from + (to - from) * (here / (here - there));
      inside.push_back(crossing);
      outside.push_back(crossing);
    }
    if (outside.size() > 2 && areaOf(outside) > least) parts.push_back(std::move(outside));
    polygon = std::move(inside);
  }
  return parts;
}

// The union of all text boxes, as convex pieces that don't overlap.
static std::vector<OdGePoint2dArray> textParts(const std::vector<HatchLoop>& loops) {
  std::vector<OdGePoint2dArray> texts, all;
  std::vector<OdGeExtents2d> boxes;
  for (const HatchLoop& loop : loops) {
    const OdGePoint2dArray text = loop.isText ? polygonOf(loop, 1e-5) : OdGePoint2dArray();
    if (text.size() < 3) continue;
    const OdGeExtents2d box = boxOf(text);
    std::vector<OdGePoint2dArray> parts{text};
    for (size_t i = 0; i < texts.size() && !parts.empty(); ++i) {
      if (!overlap(box, boxes[i])) continue;
      std::vector<OdGePoint2dArray> left;
      for (OdGePoint2dArray& part : parts) {
        if (overlap(boxOf(part), boxes[i])) {
          for (OdGePoint2dArray& piece : outsideOf(std::move(part), texts[i])) left.push_back(std::move(piece));
        } else {
          left.push_back(std::move(part));
        }
      }
      parts = std::move(left);
    }
    texts.push_back(text);
    boxes.push_back(box);
    for (OdGePoint2dArray& part : parts) all.push_back(std::move(part));
  }
  return all;
}

// For text boxes adds only the parts within the loops: by the even-odd rule, parts outside would be filled.
std::vector<OdGePoint2dArray> filledArea(const std::vector<HatchLoop>& loops, double deviation) {
  std::vector<OdGePoint2dArray> area;
  std::vector<OdGeExtents2d> boxes;
  for (const HatchLoop& loop : loops) {
    if (loop.isText) continue;
    area.push_back(loop.points(deviation));
    boxes.push_back(boxOf(area.back()));
  }
  for (const OdGePoint2dArray& text : textParts(loops)) {
    const OdGeClipBoundary2d frame(text);
    const OdGeExtents2d box = boxOf(text);
    for (size_t i = 0; i < boxes.size(); ++i) {
      OdGePoint2dArray common;
      if (overlap(boxes[i], box) && frame.clipPolyline(area[i], common) == eOk && !common.empty()) {
        area.push_back(std::move(common));
      }
    }
  }
  return area;
}
