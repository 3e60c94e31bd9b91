#include "geometry/arrangement.h"

#include <array>
#include <bit>
#include <numeric>
#include <unordered_map>

#include "geometry/arc2d.h"
#include "geometry/ellipse2d.h"
#include "geometry/gap_pairs.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/point_in_loop.h"
#include "geometry/point_weld.h"

// Copies lying on their originals are dropped at once: each would meet all others along its whole length.
static std::array<double, 13> numbersOf(const PlanarShape& s) {
  return {double(s.kind), s.origin.x, s.origin.y,  s.u.x,       s.u.y,       s.v.x,      s.v.y,
          s.lo,           s.hi,       s.ends[0].x, s.ends[0].y, s.ends[1].x, s.ends[1].y};
}
static uint64_t hashOf(const PlanarShape& shape) {
  uint64_t hash = 0;
  for (double number : numbersOf(shape)) {
    hash = (hash ^ std::bit_cast<uint64_t>(number)) * 0x9E3779B97F4A7C15u;
    hash ^= hash >> 32;
  }
  return hash;
}
static bool isSame(const PlanarShape& a, const PlanarShape& b) {
  return a.kind != PlanarShape::nurbs && numbersOf(a) == numbersOf(b);
}

Arrangement::Arrangement(OdArray<DrawnEdge> edges, double weldDistance, double gap, InterruptPoll poll)
    : weld_(weldDistance), poll_(poll) {
  sources_.reserve(edges.size());
  std::unordered_map<uint64_t, size_t> drawn;  // by a number made from the shape
  for (DrawnEdge& edge : edges) {
    addSource(std::move(edge));
    auto [at, isNew] = drawn.try_emplace(hashOf(sources_.back().shape), sources_.size() - 1);
    if (!isNew && isSame(sources_[at->second].shape, sources_.back().shape)) sources_.pop_back();
  }
  findCuts(0);
  divide();
  if (size_t known = sources_.size(); gap > weld_ && closeGaps(gap)) {
    findCuts(known);
    divide();
  }
  do {
    findBlocks();
    sortAroundVertices();
    traceContours();
  } while (dissolveThinCells());
  nestBlocks();
  poll_ = InterruptPoll(nullptr);
}

// One direction for each shape, however it was drawn: crossings then have the same digits every time.
static OdGeCurve2dPtr inFixedDirection(OdGeCurve2dPtr curve) {
  if (curve->type() == OdGeType::lineSeg) {
    OdGePoint2d a = curve->evalPoint(0), b = curve->evalPoint(1);
    if (b.x < a.x || (b.x == a.x && b.y < a.y)) curve->reverseParam();
  } else if (curve->type() == OdGeType::circArc) {
    auto& arc = static_cast<OdGeCircArc2d&>(*curve);
    if (arc.isClockWise()) arc.reverseParam();
    double turn = arc.refVec().angle(), start = reduceAngle(arc.startAng() + turn);
    arc = OdGeCircArc2d(arc.center(), arc.radius(), start, start + (arc.endAng() - arc.startAng()));
  } else if (curve->type() == OdGeType::ellipArc) {
    auto& arc = static_cast<OdGeEllipArc2d&>(*curve);
    if (arc.isClockWise()) arc.reverseParam();
    double start = reduceAngle(arc.startAng());
    arc.setAngles(start, start + (arc.endAng() - arc.startAng()));
  }
  return curve;
}

void Arrangement::addSource(DrawnEdge edge) {
  Source source{inFixedDirection(std::move(edge.curve)), edge.tag, {}, {}, false};
  source.shape = PlanarShape::of(*source.curve);
  source.box = source.curve->orthoBoundBlock();
  source.isPoint = source.box.minPoint.distanceTo(source.box.maxPoint) <= 2 * weld_;
  source.box.minPoint -= OdGeVector2d(weld_, weld_), source.box.maxPoint += OdGeVector2d(weld_, weld_);
  sources_.push_back(std::move(source));
}

void Arrangement::findCuts(size_t firstNew) {
  std::vector<EdgeTree::Entry> entries;
  for (size_t i = 0; i < sources_.size(); ++i) entries.push_back({sources_[i].box, int(i)});
  EdgeTree tree(std::move(entries));
  for (int i = int(firstNew); i < int(sources_.size()); ++i) {
    poll_();
    if (sources_[i].isPoint) continue;
    if (sources_[i].shape.kind == PlanarShape::nurbs) {
      OdArray<OdGeMeeting2d> found;
      meetItself(sources_[i].shape, weld_, found);
      for (const auto& m : found) cuts_.push_back({i, m.t1, m.point, false});
    }
    tree.visit(sources_[i].box, [&](int k) {
      if (k < i && !sources_[k].isPoint) cutWhereTheyMeet(i, k);
    });
  }
}

// Edges are cut at their own ends anyway.
static bool isOwnEnd(const PlanarShape& shape, double t, OdGePoint2d p) {
  if (shape.closed || (t != shape.lo && t != shape.hi)) return false;
  OdGePoint2d end = shape.ends[t == shape.lo ? 0 : 1];
  return end.x == p.x && end.y == p.y;
}

void Arrangement::cutWhereTheyMeet(int a, int b) {
  const PlanarShape &first = sources_[a].shape, &second = sources_[b].shape;
  bool overlap = false;
  meetings_.clear();
  if (first.kind != PlanarShape::line || second.kind != PlanarShape::line) poll_();
  meetInOrder(first, second, weld_, meetings_, overlap);
  for (const auto& m : meetings_) {
    if (!isOwnEnd(first, m.t1, m.point)) cuts_.push_back({a, m.t1, m.point, false});
    if (!isOwnEnd(second, m.t2, m.point)) cuts_.push_back({b, m.t2, m.point, false});
  }
  if (overlap) cutWhereTheyPart(a, b), cutWhereTheyPart(b, a);
}

// Curves that share a stretch part where one of them ends, or where it changes its formula.
void Arrangement::cutWhereTheyPart(int a, int b) {
  const PlanarShape &shape = sources_[a].shape, &other = sources_[b].shape;
  OdGeDoubleArray places{shape.lo, shape.hi};
  if (shape.kind == PlanarShape::nurbs) places = shape.data->knots.distinct();
  for (double t : places) {
    if (t < shape.lo || t > shape.hi) continue;
    OdGePoint2d p = t == shape.lo ? shape.ends[0] : t == shape.hi ? shape.ends[1] : shape.evaluate(t);
    double there = other.closestTo(p);
    if (other.evaluate(there).distanceTo(p) > weld_) continue;
    if (!isOwnEnd(shape, t, p)) cuts_.push_back({a, t, p, false});
    if (!isOwnEnd(other, there, p)) cuts_.push_back({b, there, p, false});
  }
}

void Arrangement::divide() {
  // All places where each edge ends or is cut, edge by edge.
  std::vector<int> first(sources_.size() + 1, 0);
  for (const Cut& cut : cuts_) ++first[cut.source + 1];
  for (size_t i = 0; i < sources_.size(); ++i) {
    const PlanarShape& shape = sources_[i].shape;
    first[i + 1] += first[i] + (!shape.closed ? 2 : first[i + 1] == 0 ? 1 : 0);
  }
  std::vector<Cut> stops(first.back());
  std::vector<int> filled(first.begin(), first.end() - 1);
  for (const Cut& cut : cuts_) {
    Cut& stop = stops[filled[cut.source]++] = cut;
    const PlanarShape& shape = sources_[cut.source].shape;
    if (shape.closed && stop.at >= shape.lo + Oda2PI) stop.at -= Oda2PI;  // one number for each place of a ring
  }
  poll_();
  for (int i = 0; i < int(sources_.size()); ++i) {
    const PlanarShape& shape = sources_[i].shape;
    if (filled[i] < first[i + 1]) stops[filled[i]++] = {i, shape.lo, shape.ends[0], !shape.closed};
    if (filled[i] < first[i + 1]) stops[filled[i]++] = {i, shape.hi, shape.ends[1], true};
    std::sort(stops.begin() + first[i], stops.begin() + first[i + 1],
              [](const Cut& a, const Cut& b) { return a.at != b.at ? a.at < b.at : a.fixed > b.fixed; });
  }
  poll_();
  std::vector<WeldPoint> points;
  std::vector<std::pair<int, int>> same;
  points.reserve(stops.size());
  for (int i = 0; i < int(stops.size()); ++i) {
    points.push_back({stops[i].point, stops[i].fixed});
    if (i == 0 || stops[i].source != stops[i - 1].source) continue;
    if (stops[i].at == stops[i - 1].at || sources_[stops[i].source].isPoint) same.push_back({i - 1, i});
  }
  vertices_ = weld(points, weld_, poll_, same);
  poll_();

  for (size_t i = 0; i < stops.size(); ++i) stops[i].vertex = points[i].group;
  edges_.clear();
  edges_.reserve(stops.size());
  for (int i = 0; i < int(sources_.size()); ++i) {
    poll_();
    addPieces(i, {stops.data() + first[i], stops.data() + first[i + 1]});
  }
  dropCoincident();
}

void Arrangement::addPieces(int number, std::span<const Cut> stops) {
  const Source& source = sources_[number];
  const PlanarShape& shape = source.shape;
  auto isPoint = [&](const Cut& a, double to) {  // and no way out and back
    if (shape.kind == PlanarShape::line) return true;
    return shape.evaluate((a.at + to) / 2).distanceTo(vertices_[a.vertex]) <= 2 * weld_;
  };
  std::vector<Cut> kept;
  for (const Cut& stop : stops) {
    if (kept.empty() || kept.back().vertex != stop.vertex || !isPoint(kept.back(), stop.at))
      kept.push_back(stop);
    else if (stop.at == shape.hi && kept.size() > 1)
      kept.back() = stop;
  }
  if (shape.closed) {
    if (kept.size() > 1 && kept.back().vertex == kept.front().vertex &&
        isPoint(kept.back(), kept.front().at + Oda2PI)) {
      kept.pop_back();
    }
    kept.push_back(kept.front());
    kept.back().at += Oda2PI;
    if (kept.size() == 2 && isPoint(kept[0], kept[1].at)) return;
  }
  for (size_t i = 0; i + 1 < kept.size(); ++i) {
    const Cut &a = kept[i], &b = kept[i + 1];
    Edge edge{number, a.at, b.at, {a.vertex, b.vertex}, nullptr};
    edge.curve = shape.kind == PlanarShape::line
                     ? std::make_unique<OdGeLineSeg2d>(vertices_[a.vertex], vertices_[b.vertex])
                     : source.curve->trimmed(a.at, b.at);
    if (!edge.curve) continue;
    if (shape.kind != PlanarShape::line) {
      OdGePoint2d start;
      edge.curve->hasStartPoint(start);
      edge.bow = edge.curve->sweptArea(start);
    }
    edges_.push_back(std::move(edge));
  }
}

bool Arrangement::coincide(const Edge& a, const Edge& b) const {
  if (a.curve->type() == OdGeType::lineSeg && b.curve->type() == OdGeType::lineSeg) return true;
  auto runsAlong = [this](const Edge& x, const Edge& y) {
    for (double f : {0.5, 0.25}) {
      if (y.curve->distanceTo(x.curve->evalPoint(x.from + (x.to - x.from) * f)) > 2 * weld_) return false;
    }
    return true;
  };
  // The parameters of a segment's piece are those of its source, not its own.
  return b.curve->type() == OdGeType::lineSeg ? runsAlong(a, b) : runsAlong(b, a);
}

// Of pieces that lie on each other the one drawn first stays.
void Arrangement::dropCoincident() {
  std::vector<int> order(edges_.size());
  std::iota(order.begin(), order.end(), 0);
  auto ends = [this](int i) { return std::minmax(edges_[i].vertex[0], edges_[i].vertex[1]); };
  std::sort(order.begin(), order.end(), [&](int a, int b) {
    auto x = ends(a), y = ends(b);
    return std::tuple(x.first, x.second, a) < std::tuple(y.first, y.second, b);
  });
  poll_();
  std::vector<bool> dropped(edges_.size());
  for (size_t i = 0, first = 0; i < order.size(); ++i) {
    if (ends(order[i]) != ends(order[first])) first = i;
    for (size_t k = first; k < i && !dropped[order[i]]; ++k) {
      if (!dropped[order[k]] && coincide(edges_[order[k]], edges_[order[i]])) dropped[order[i]] = true;
    }
  }
  dropEdges(dropped);
}
void Arrangement::dropEdges(const std::vector<bool>& dropped) {
  size_t kept = 0;
  for (size_t i = 0; i < edges_.size(); ++i) {
    if (!dropped[i] && kept++ != i) edges_[kept - 1] = std::move(edges_[i]);
  }
  edges_.resize(kept);
}

bool Arrangement::closeGaps(double gap) {
  connectVertices();
  std::vector<FreeEnd> ends;
  std::vector<int> vertices;
  for (size_t v = 0; v < vertices_.size(); ++v) {
    if (aroundStart_[v + 1] - aroundStart_[v] != 1) continue;
    int half = around_[aroundStart_[v]];
    ends.push_back({vertices_[v], half >> 1, end(half), edges_[half >> 1].curve->length()});
    vertices.push_back(int(v));
  }
  auto tagOf = [&](int edge) { return sources_[edges_[edge].source].tag; };
  OdArray<DrawnEdge> bridges;
  auto join = [&](OdGePoint2d from, OdGePoint2d to, OdDbObjectId tag, OdDbObjectId other) {
    bridges.append({std::make_unique<OdGeLineSeg2d>(from, to), tag.isNull() ? other : tag});
  };
  std::vector<bool> joined(ends.size());
  for (auto [a, b] : pairFreeEnds(ends, gap, poll_)) {
    joined[a] = joined[b] = true;
    join(ends[a].point, ends[b].point, tagOf(ends[a].edge), tagOf(ends[b].edge));
  }
  if (std::find(joined.begin(), joined.end(), false) != joined.end()) {
    std::vector<EdgeTree::Entry> entries;
    for (int i = 0; i < int(edges_.size()); ++i) entries.push_back({edges_[i].curve->orthoBoundBlock(), i});
    const EdgeTree walls(std::move(entries));
    for (size_t i = 0; i < ends.size(); ++i) {
      poll_();
      const int wall = joined[i] ? -1 : wallBefore(vertices[i], gap, walls);
      if (wall >= 0)
        join(ends[i].point, edges_[wall].curve->closestPointTo(ends[i].point), tagOf(ends[i].edge), tagOf(wall));
    }
  }
  for (DrawnEdge& bridge : bridges) addSource(std::move(bridge));
  return !bridges.isEmpty();
}

// The edge that a free end almost reaches; -1: none, or the end lies just behind a wall that it crossed.
int Arrangement::wallBefore(int freeEnd, double gap, const EdgeTree& walls) const {
  constexpr size_t mostEdges = 64;  // on the way back
  std::vector<std::pair<int, double>> open{{freeEnd, 0}};
  std::vector<int> own;  // edges that the end comes from
  for (size_t at = 0; at < open.size(); ++at) {
    auto [v, way] = open[at];
    if (way <= gap && aroundStart_[v + 1] - aroundStart_[v] > 2) return -1;
    for (int i = aroundStart_[v]; i < aroundStart_[v + 1]; ++i) {
      const int edge = around_[i] >> 1;
      if (std::find(own.begin(), own.end(), edge) != own.end()) continue;
      if (own.size() == mostEdges) return -1;
      own.push_back(edge);
      const double length = way + edges_[edge].curve->length();
      if (length < 2 * gap) open.push_back({end(around_[i]), length});
    }
  }
  const OdGePoint2d p = vertices_[freeEnd];
  double distance = std::nextafter(gap, 2 * gap);
  return walls.nearest(
      p, 1,
      [&](int i) {
        const bool isOwn = std::find(own.begin(), own.end(), i) != own.end();
        return isOwn ? std::numeric_limits<double>::infinity() : edges_[i].curve->distanceTo(p);
      },
      distance);
}

void Arrangement::connectVertices() {
  aroundStart_.assign(vertices_.size() + 1, 0);
  bool blocksKnown = !blocks_.empty();
  auto counts = [&](const Edge& edge) { return !blocksKnown || edge.block >= 0; };
  for (const Edge& edge : edges_) {
    if (counts(edge)) ++aroundStart_[edge.vertex[0] + 1], ++aroundStart_[edge.vertex[1] + 1];
  }
  std::partial_sum(aroundStart_.begin(), aroundStart_.end(), aroundStart_.begin());
  around_.resize(aroundStart_.back());
  std::vector<int> filled(aroundStart_.begin(), aroundStart_.end() - 1);
  for (int h = 0; h < int(2 * edges_.size()); ++h) {
    if (counts(edges_[h >> 1])) around_[filled[start(h)]++] = h;
  }
}

// A depth-first walk. What was found since a branch began is a block when the branch leads back no further than to its
// own start. A block of one edge is a bridge or dangles.
void Arrangement::findBlocks() {
  blocks_.clear();
  for (Edge& edge : edges_) edge.block = -1;
  connectVertices();
  std::vector<int> found(vertices_.size(), 0), reach(vertices_.size(), 0), open;  // open: edges not yet in a block
  struct Step {
    int vertex, by, next;
  };
  std::vector<Step> path;
  int count = 0;
  auto closeBlock = [&](int first) {
    if (open.back() == first) {
      open.pop_back();
      return;
    }
    int edge;
    do {
      edge = open.back(), open.pop_back();
      edges_[edge].block = int(blocks_.size());
    } while (edge != first);
    blocks_.emplace_back();
  };
  for (int i = 0; i < int(edges_.size()); ++i) {
    if (edges_[i].vertex[0] != edges_[i].vertex[1]) continue;
    edges_[i].block = int(blocks_.size());
    blocks_.emplace_back();
  }
  for (int root = 0; root < int(vertices_.size()); ++root) {
    if (found[root]) continue;
    poll_();
    found[root] = reach[root] = ++count;
    path.push_back({root, -1, aroundStart_[root]});
    while (!path.empty()) {
      Step& step = path.back();
      int v = step.vertex;
      if (step.next < aroundStart_[v + 1]) {
        int half = around_[step.next++], edge = half >> 1, other = end(half);
        if (edge == step.by || other == v) continue;
        if (!found[other]) {
          open.push_back(edge);
          found[other] = reach[other] = ++count;
          path.push_back({other, edge, aroundStart_[other]});
        } else if (found[other] < found[v]) {
          open.push_back(edge);
          reach[v] = std::min(reach[v], found[other]);
        }
        continue;
      }
      int by = step.by;
      path.pop_back();
      if (path.empty()) break;
      int before = path.back().vertex;
      reach[before] = std::min(reach[before], reach[v]);
      if (reach[v] >= found[before]) closeBlock(by);
    }
  }
  connectVertices();  // without what encloses nothing
}

OdGeVector2d Arrangement::leaving(int half) const {
  const Edge& edge = edges_[half >> 1];
  const OdGeCurve2d& curve = *edge.curve;
  OdGeInterval range = curve.getInterval();
  double from = half & 1 ? range.upperBound() : range.lowerBound(), sign = half & 1 ? -1 : 1;
  OdGeVector2d d = curve.firstDeriv(from) * sign;
  // Control points that fall together leave no derivative there.
  for (double f = 1e-6; f < 1 && d.length() <= 1e-12 * range.length(); f *= 4) {
    d = curve.evalPoint(from + sign * f * range.length()) - curve.evalPoint(from);
  }
  return d;
}

// Whether b leaves counter-clockwise of a (positive), for edges that leave in almost the same direction. They don't
// cross, so where both are equally far from the vertex tells.
double Arrangement::bend(int a, int b) const {
  struct Way {
    const OdGeCurve2d& curve;
    OdGePoint2d start;
    double from, to;
    OdGeVector2d at(double t) const { return curve.evalPoint(t) - start; }
  };
  auto wayOf = [this](int half) {
    const OdGeCurve2d& curve = *edges_[half >> 1].curve;
    OdGeInterval range = curve.getInterval();
    double from = half & 1 ? range.upperBound() : range.lowerBound(), extent = range.length() * (half & 1 ? -1 : 1);
    OdGeVector2d direction = leaving(half);
    auto turnsAway = [&](double t) {  // by more than 60 degrees
      OdGeVector2d d = curve.firstDeriv(t) * (half & 1 ? -1 : 1);
      return d.dotProduct(direction) < 0.5 * d.length() * direction.length();
    };
    for (int i = 0; i < 40 && (turnsAway(from + extent) || turnsAway(from + extent / 2)); ++i) extent /= 2;
    return Way{curve, curve.evalPoint(from), from, from + extent};
  };
  Way wayA = wayOf(a), wayB = wayOf(b);
  double radius = 0.9 * std::min(wayA.at(wayA.to).length(), wayB.at(wayB.to).length());
  auto pointAt = [radius](const Way& way) {
    double near = way.from, far = way.to;
    for (int i = 0; i < 60; ++i) {
      double middle = (near + far) / 2;
      (way.at(middle).length() < radius ? near : far) = middle;
    }
    return way.at(far);
  };
  return pointAt(wayA).crossProduct(pointAt(wayB));
}

void Arrangement::sortAroundVertices() {
  position_.assign(2 * edges_.size(), -1);
  std::vector<std::pair<double, int>> order;
  for (size_t v = 0; v < vertices_.size(); ++v) {
    int first = aroundStart_[v], count = aroundStart_[v + 1] - first;
    if (count > 2) {
      poll_();
      order.clear();
      for (int i = 0; i < count; ++i) order.push_back({leaving(around_[first + i]).angle(), around_[first + i]});
      std::sort(order.begin(), order.end());
      // The round is cut open where the widest gap is, so that what leaves side by side stays side by side.
      size_t cut = 0;
      double widest = order[0].first + Oda2PI - order.back().first;
      for (size_t i = 1; i < order.size(); ++i) {
        if (double gap = order[i].first - order[i - 1].first; gap > widest) widest = gap, cut = i;
      }
      std::rotate(order.begin(), order.begin() + cut, order.end());
      for (auto& [angle, half] : order) {
        if (angle < order[0].first) angle += Oda2PI;
      }
      auto goesBefore = [this](const auto& a, const auto& b) {
        bool straight = edges_[a.second >> 1].curve->type() == OdGeType::lineSeg &&
                        edges_[b.second >> 1].curve->type() == OdGeType::lineSeg;
        if (straight || std::abs(a.first - b.first) > 0.01) return a.first < b.first;
        return bend(a.second, b.second) > 0;
      };
      for (size_t i = 1; i < order.size(); ++i) {
        for (size_t k = i; k > 0 && goesBefore(order[k], order[k - 1]); --k) std::swap(order[k], order[k - 1]);
      }
      for (int i = 0; i < count; ++i) around_[first + i] = order[i].second;
    }
    for (int i = 0; i < count; ++i) position_[around_[first + i]] = i;
  }
}

int Arrangement::next(int half) const {
  int back = half ^ 1, v = start(back), first = aroundStart_[v], count = aroundStart_[v + 1] - first;
  int i = position_[back], found;
  do {
    i = (i == 0 ? count : i) - 1;
    found = around_[first + i];
  } while (edges_[found >> 1].block != edges_[half >> 1].block);
  return found;
}

void Arrangement::traceContours() {
  contours_.clear();
  contourOf_.assign(2 * edges_.size(), -1);
  for (int h = 0; h < int(2 * edges_.size()); ++h) {
    int number = edges_[h >> 1].block;
    if (number < 0 || contourOf_[h] >= 0) continue;
    poll_();
    Contour contour{number, h};
    OdGePoint2d from = vertices_[start(h)];
    for (int at = h; contourOf_[at] < 0; at = next(at)) {
      contourOf_[at] = int(contours_.size());
      contour.area += (vertices_[start(at)] - from).crossProduct(vertices_[end(at)] - from) / 2;
      contour.area += at & 1 ? -edges_[at >> 1].bow : edges_[at >> 1].bow;
    }
    // The outline runs clockwise, with the outside on its left.
    Block& block = blocks_[number];
    if (block.outline < 0 || contour.area < contours_[block.outline].area) block.outline = int(contours_.size());
    contour.nextOfBlock = block.firstContour, block.firstContour = int(contours_.size());
    contours_.push_back(contour);
  }
}

// Edges that run side by side within the weld distance leave cells that nobody can pick, and whose sides may have
// changed places by rounding. Such a cell loses its longest edge and with it becomes a part of its neighbour.
bool Arrangement::dissolveThinCells() {
  std::vector<bool> changed(contours_.size()), dropped(edges_.size());
  bool any = false;
  for (int i = 0; i < int(contours_.size()); ++i) {
    if (changed[i] || blocks_[contours_[i].block].outline == i) continue;
    double round = 0, most = -1;
    int longest = -1, h = contours_[i].first;
    do {
      OdGeBoundBlock2d box = edges_[h >> 1].curve->orthoBoundBlock();
      double size = box.minPoint.distanceTo(box.maxPoint);
      round += size;
      if (size > most && !changed[contourOf_[h ^ 1]]) most = size, longest = h;
      h = next(h);
    } while (h != contours_[i].first);
    if (contours_[i].area > weld_ * round || longest < 0) continue;
    changed[i] = changed[contourOf_[longest ^ 1]] = dropped[longest >> 1] = any = true;
  }
  if (any) dropEdges(dropped);
  return any;
}

void Arrangement::nestBlocks() {
  std::vector<int> order(blocks_.size());
  std::iota(order.begin(), order.end(), 0);
  auto area = [this](int block) { return -contours_[blocks_[block].outline].area; };
  std::sort(order.begin(), order.end(), [&](int a, int b) { return area(a) != area(b) ? area(a) > area(b) : a < b; });
  ranks_.resize(blocks_.size());
  for (size_t i = 0; i < order.size(); ++i) ranks_[order[i]] = int(i);

  std::vector<EdgeTree::Entry> entries;
  for (int i = 0; i < int(edges_.size()); ++i) {
    entries.push_back({edges_[i].curve->orthoBoundBlock(), i, rankOf(i)});
    if (edges_[i].block < 0) continue;
    for (int half : {2 * i, 2 * i + 1}) contours_[contourOf_[half]].box.addExt(entries.back().box);
  }
  tree_ = EdgeTree(std::move(entries));
  for (int number : order) {
    poll_();
    Block& block = blocks_[number];
    const OdGeCurve2d& edge = *edges_[contours_[block.outline].first >> 1].curve;
    OdGeInterval range = edge.getInterval();
    // Not at its middle: drawings like to touch there.
    block.cell = cellAround(edge.evalPoint(range.lowerBound() + 0.4142 * range.length()), ranks_[number]);
    if (block.cell < 0) continue;
    int& first = contours_[block.cell].firstInside;
    block.nextInCell = first, first = number;
  }
}

// The half-edge on the point's side, given the edge nearest to it. Where that is at a vertex, all edges there lead away
// from the point, so that their order around it tells.
int Arrangement::facing(int edge, OdGePoint2d p, int rankBelow, bool& isSure) const {
  const OdGeCurve2d& curve = *edges_[edge].curve;
  OdGeInterval range = curve.getInterval();
  double t = curve.closestParamTo(p);
  OdGeVector2d d;
  OdGePoint2d foot = curve.evaluate(t, 1, &d);
  if (t > range.lowerBound() && t < range.upperBound()) return 2 * edge + (d.crossProduct(p - foot) > 0 ? 0 : 1);

  isSure = false;  // arcs may leave side by side
  int v = edges_[edge].vertex[t > range.lowerBound() ? 1 : 0], first = aroundStart_[v];
  std::vector<std::pair<double, int>> order;
  for (int i = first; i < aroundStart_[v + 1]; ++i) {
    if (rankOf(around_[i] >> 1) < rankBelow) order.push_back({leaving(around_[i]).angle(), around_[i]});
  }
  double angle = (p - foot).angle(), least = 7;
  size_t best = 0;
  for (size_t i = 0; i < order.size(); ++i) {
    double past = angle - order[i].first;
    if (past < 0) past += Oda2PI;
    if (past < least) least = past, best = i;
  }
  for (size_t i = 1; i < order.size(); ++i) {  // what leaves side by side with it but turns towards the point
    size_t after = (best + 1) % order.size();
    if (std::abs(std::remainder(order[after].first - order[best].first, Oda2PI)) > 0.01) break;
    best = after;
  }
  return order[best].second;
}

int Arrangement::cellAround(OdGePoint2d p, int rankBelow) const {
  double distance = std::numeric_limits<double>::infinity();
  int edge = tree_.nearest(
      p, rankBelow, [&](int i) { return edges_[i].curve->distanceTo(p); }, distance);
  if (edge < 0) return -1;
  bool isSure = true;
  int contour = contourOf_[facing(edge, p, rankBelow, isSure)];
  const Block& block = blocks_[contours_[contour].block];
  int cell = contour == block.outline ? block.cell : contour;
  // Seen from afar the sides of a tiny cell can't be told apart.
  return cell < 0 || (isSure ? isInBoxOf(cell, p) : surrounds(cell, p)) ? cell : smallestCellAround(p, rankBelow);
}

bool Arrangement::isInBoxOf(int contour, OdGePoint2d p) const {
  const OdGeBoundBlock2d& box = contours_[contour].box;
  return p.x >= box.minPoint.x - weld_ && p.x <= box.maxPoint.x + weld_ && p.y >= box.minPoint.y - weld_ &&
         p.y <= box.maxPoint.y + weld_;
}

int Arrangement::smallestCellAround(OdGePoint2d p, int rankBelow) const {
  int smallest = -1;
  for (int i = 0; i < int(contours_.size()); ++i) {
    int block = contours_[i].block;
    if (i == blocks_[block].outline || ranks_[block] >= rankBelow || !isInBoxOf(i, p)) continue;
    if (smallest >= 0 && contours_[i].area >= contours_[smallest].area) continue;
    if (surrounds(i, p)) smallest = i;
  }
  return smallest;
}

bool Arrangement::surrounds(int contour, OdGePoint2d p) const {
  PointInLoop inside(p);
  for (const auto& edge : loopOf(contour, 0).edges) inside.add(*edge);
  inside.close();
  return inside.isInside();
}

struct Arrangement::Piece {
  int source;
  double from, to;
  int start, end;  // vertices, in the direction of the loop
  bool reversed;
};

// Whether b goes on where a ends, on the same drawn edge.
bool Arrangement::follows(const Piece& a, const Piece& b) const {
  if (a.source != b.source || a.reversed != b.reversed) return false;
  double step = a.reversed ? a.from - b.to : b.from - a.to;
  return step == 0 || (sources_[a.source].shape.closed && std::abs(std::remainder(step, Oda2PI)) < 1e-12);
}

OdGeCurve2dPtr Arrangement::curveOf(const Piece& piece) const {
  const Source& source = sources_[piece.source];
  if (source.shape.kind == PlanarShape::line) {
    return std::make_unique<OdGeLineSeg2d>(vertices_[piece.start], vertices_[piece.end]);
  }
  bool whole = source.shape.closed ? piece.to - piece.from > Oda2PI - 1e-12
                                   : piece.from == source.shape.lo && piece.to == source.shape.hi;
  double turns = source.shape.closed ? std::floor(piece.from / Oda2PI) * Oda2PI : 0;
  OdGeCurve2dPtr curve = whole ? source.curve->copy() : source.curve->trimmed(piece.from - turns, piece.to - turns);
  if (piece.reversed) curve->reverseParam();
  return curve;
}

// Drawn edges come back in one piece where only other parts of the drawing cut them. Both sides of a loop give the
// same.
OdGeHatchLoop Arrangement::loopOf(int number, int level) const {
  const Contour& contour = contours_[number];
  bool isOutline = blocks_[contour.block].outline == number;
  std::vector<int> halves;
  int h = contour.first;
  do halves.push_back(h), h = next(h);
  while (h != contour.first);
  if (isOutline) {
    std::reverse(halves.begin(), halves.end());
    for (int& half : halves) half ^= 1;
  }
  std::vector<Piece> pieces;
  for (int half : halves) {
    const Edge& edge = edges_[half >> 1];
    pieces.push_back({edge.source, edge.from, edge.to, start(half), end(half), bool(half & 1)});
  }
  size_t first = 0;
  while (first < pieces.size() && follows(pieces[(first + pieces.size() - 1) % pieces.size()], pieces[first])) ++first;
  std::rotate(pieces.begin(), pieces.begin() + first % pieces.size(), pieces.end());
  std::vector<Piece> merged;
  for (const Piece& piece : pieces) {
    if (merged.empty() || !follows(merged.back(), piece)) {
      merged.push_back(piece);
      continue;
    }
    Piece& last = merged.back();
    if (last.reversed)
      last.from -= piece.to - piece.from;
    else
      last.to += piece.to - piece.from;
    last.end = piece.end;
  }

  OdGeHatchLoop loop;
  loop.level = level;
  for (const Piece& piece : merged) loop.edges.append(curveOf(piece)), loop.tags.append(sources_[piece.source].tag);
  loop.putInOrder(weld_);
  return loop;
}

int Arrangement::earliestEdge(int contour) const {
  int earliest = edges_[contours_[contour].first >> 1].source, first = contours_[contour].first;
  for (int h = next(first); h != first; h = next(h)) earliest = std::min(earliest, edges_[h >> 1].source);
  return earliest;
}

OdArray<OdGeHatchLoop> Arrangement::cells() const {
  std::vector<std::pair<int, int>> order;
  for (int i = 0; i < int(contours_.size()); ++i) {
    if (blocks_[contours_[i].block].outline != i) order.push_back({earliestEdge(i), i});
  }
  std::sort(order.begin(), order.end());
  OdArray<OdGeHatchLoop> loops;
  for (auto [earliest, contour] : order) {
    int level = 0;
    for (int cell = blocks_[contours_[contour].block].cell; cell >= 0; cell = blocks_[contours_[cell].block].cell) {
      ++level;
    }
    loops.append(loopOf(contour, level));
  }
  return loops;
}

OdGeLocation Arrangement::cellAt(OdGePoint2d p, OdArray<OdGeHatchLoop>& loops) const {
  loops.clear();
  bool onEdge = false;
  OdGeExtents2d near{p - OdGeVector2d(weld_, weld_), p + OdGeVector2d(weld_, weld_)};
  tree_.visit(near, [&](int i) { onEdge = onEdge || edges_[i].curve->distanceTo(p) <= weld_; });
  if (onEdge) return OdGeLocation::onEdge;
  int cell = cellAround(p, int(blocks_.size()));
  if (cell < 0 || !surrounds(cell, p)) cell = smallestCellAround(p, int(blocks_.size()));  // beside the tip of a needle
  if (cell < 0) return OdGeLocation::outside;

  loops.append(loopOf(cell, 0));
  std::vector<int> cells{cell};
  for (int level = 1; !cells.empty(); ++level) {
    std::vector<std::pair<int, int>> inside;  // blocks by their earliest edges
    for (int around : cells) {
      for (int block = contours_[around].firstInside; block >= 0; block = blocks_[block].nextInCell) {
        inside.push_back({earliestEdge(blocks_[block].outline), block});
      }
    }
    std::sort(inside.begin(), inside.end());
    cells.clear();
    for (auto [earliest, block] : inside) {
      loops.append(loopOf(blocks_[block].outline, level));
      for (int i = blocks_[block].firstContour; i >= 0; i = contours_[i].nextOfBlock) {
        if (i != blocks_[block].outline) cells.push_back(i);
      }
    }
  }
  return OdGeLocation::inside;
}
