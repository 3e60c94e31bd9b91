/*
 * Divides the plane into cells bounded by drawn curves and answers which cells exist, which one
 * holds a point, and which outlines a filling has. The constructor works in a fixed order: collect
 * sources, find cuts, weld them into vertices, split into edges, optionally bridge gaps, then
 * group edges into blocks, trace contours and nest blocks in cells. Edge e is walked as two
 * half-edges, 2e forwards and 2e + 1 backwards, and a contour is a ring of half-edges with one
 * region on its left. The queries read the finished tables and change none of them.
 */
#include "geometry/arrangement.h"

#include <array>
#include <bit>
#include <numeric>

#include "geometry/arc2d.h"
#include "geometry/bezier.h"
#include "geometry/ellipse2d.h"
#include "geometry/gap_pairs.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/point_in_loop.h"
#include "geometry/point_weld.h"

// The curve of an edge; creates a segment if none is stored.
class Arrangement::EdgeCurve {
 public:
  EdgeCurve(const OdGeCurve2d* curve, OdGePoint2d from, OdGePoint2d to) : segment_(from, to), curve_(curve) {}
  // operator* may refer to the segment inside this object, so a reference taken from it lives no
  // longer than the holder. Functions that keep the reference, such as leaving() and bend(),
  // therefore hold the EdgeCurve in a local variable.
  EdgeCurve(const EdgeCurve&) = delete;
  const OdGeCurve2d& operator*() const { return curve_ ? *curve_ : segment_; }
  const OdGeCurve2d* operator->() const { return &**this; }

 private:
  const OdGeLineSeg2d segment_;
  const OdGeCurve2d* const curve_;
};
Arrangement::EdgeCurve Arrangement::curveOf(const Edge& edge) const {
  return EdgeCurve(edge.curve.get(), vertices_[edge.vertex[0]], vertices_[edge.vertex[1]]);
}
OdGeBoundBlock2d Arrangement::boxOf(const Edge& edge) const {
  return edge.curve ? edge.curve->orthoBoundBlock()
                    : OdGeBoundBlock2d(vertices_[edge.vertex[0]], vertices_[edge.vertex[1]]);
}

PlanarShape Arrangement::shapeOf(const Source& source) const {
  if (source.curve >= 0) return curves_[source.curve].shape;
  PlanarShape segment;
  segment.origin = segment.ends[0] = source.ends[0];
  segment.ends[1] = source.ends[1];
  segment.u = source.ends[1] - source.ends[0];
  return segment;
}
OdGeBoundBlock2d Arrangement::boxOf(const Source& source) const {
  return source.curve < 0 ? OdGeBoundBlock2d(source.ends[0], source.ends[1])
                          : curves_[source.curve].curve->orthoBoundBlock();
}

using Numbers = std::array<double, 13>;
// Two shapes with equal numbers are the same curve. That doesn't hold for splines, whose control
// data isn't among the numbers, so the constructor skips them.
static Numbers numbersOf(const PlanarShape& s) {
  return {double(s.kind), s.origin.x, s.origin.y,  s.u.x,       s.u.y,       s.v.x,      s.v.y,
          s.lo,           s.hi,       s.ends[0].x, s.ends[0].y, s.ends[1].x, s.ends[1].y};
}
static size_t hashOf(const Numbers& numbers) {
  uint64_t hash = 0;
  for (double number : numbers) {
    hash = (hash ^ std::bit_cast<uint64_t>(number + 0.0)) * 0x9E3779B97F4A7C15u;  // adding 0.0 turns -0 into 0
    hash ^= hash >> 32;
  }
  return hash;
}

Arrangement::Arrangement(const std::vector<DrawnEdge>& edges, double weldDistance, double gap, InterruptPoll poll)
    : weld_(weldDistance), poll_(poll) {
  sources_.reserve(edges.size());
  // Drop exact duplicates right away: each would intersect all other edges along its whole length.
  std::vector<int> known(std::bit_ceil(2 * edges.size() + 1), -1);  // open-addressing hash table of source indices
  // The table has more than twice as many slots as edges, so probing meets a free one: 3 edges get
  // bit_ceil(7) = 8 slots. A duplicate is added first and taken off again; as it is the last in
  // sources_ and curves_, no stored index moves. Its loop number goes to the source that stays.
  for (const DrawnEdge& edge : edges) {
    addSource(*edge.curve, edge.tag);
    sources_.back().number = int(&edge - edges.data());
    if (edge.loop >= 0) sources_.back().loops.push_back(edge.loop);
    const PlanarShape shape = shapeOf(sources_.back());
    if (shape.kind == PlanarShape::nurbs) continue;
    const auto numbers = numbersOf(shape);
    size_t at = hashOf(numbers) & (known.size() - 1);
    while (known[at] >= 0 && numbersOf(shapeOf(sources_[known[at]])) != numbers) at = (at + 1) & (known.size() - 1);
    if (known[at] < 0) {
      known[at] = int(sources_.size()) - 1;
    } else {
      if (edge.loop >= 0) sources_[known[at]].loops.push_back(edge.loop);
      if (sources_.back().curve >= 0) curves_.pop_back();
      sources_.pop_back();
    }
  }
  known = {};
  findCuts(0);
  divide();
  // cuts_ still holds the intersections found before, so the second pass looks only at pairs with
  // a new segment. divide() then rebuilds vertices and edges from all cuts.
  if (size_t before = sources_.size(); gap > weld_ && closeGaps(gap)) {
    findCuts(before);
    divide();
  }
  // Removing edges changes indices, blocks and contours, so the whole chain runs again. It ends
  // because each repeat has at least one edge fewer.
  do {
    findBlocks();
    sortAroundVertices();
    traceContours();
  } while (dissolveThinCells());
  nestBlocks();
  poll_ = InterruptPoll(nullptr);
}

// Gives equal shapes the same direction and start, so that their intersections are bitwise equal however they were
// drawn.
static OdGeCurve2dPtr inFixedDirection(const OdGeCurve2d& drawn) {
  OdGeCurve2dPtr curve = drawn.copy();
  if (curve->type() == OdGeType::circArc) {
    auto& arc = static_cast<OdGeCircArc2d&>(*curve);
    if (arc.isClockWise()) arc.reverseParam();
    // The angles of an arc are expressed anew from the X axis: reference vector (0, 1) with start
    // 0 becomes start pi / 2. The extent is added to the new start, so reducing the start can't
    // change it.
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

void Arrangement::addSource(const OdGeCurve2d& curve, OdDbObjectId tag) {
  Source source{{}, tag, -1, false, {}};
  if (curve.type() == OdGeType::lineSeg) {
    auto& segment = static_cast<const OdGeLineSeg2d&>(curve);
    OdGePoint2d a = segment.startPoint(), b = segment.endPoint();
    // Orders the ends by x, then y, so that a segment drawn either way yields the same numbers for
    // the duplicate table and for intersections.
    if (b.x < a.x || (b.x == a.x && b.y < a.y)) std::swap(a, b);
    source.ends[0] = a;
    source.ends[1] = b;
  } else {
    source.curve = int(curves_.size());
    Curve& added = curves_.emplace_back(Curve{inFixedDirection(curve), {}, 0, 0});
    added.shape = PlanarShape::of(*added.curve);
    if (added.shape.kind == PlanarShape::conic)
      std::tie(added.least, added.most) = std::minmax(added.shape.u.length(), added.shape.v.length());
  }
  const OdGeBoundBlock2d box = boxOf(source);
  // A source this small isn't intersected with others; divide() reports its stops to weld() as
  // belonging together.
  source.isPoint = box.minPoint.distanceTo(box.maxPoint) <= 2 * weld_;
  sources_.push_back(source);
}

// Processing this many intersections takes about 1 GB of memory; only degenerate input has more.
static constexpr size_t mostCuts = 1 << 21;

// Cuts collect here unsorted and may repeat a place; divide() groups them by source and has them
// welded. Reaching the limit of 1 << 21 = 2097152 ends the construction with Interrupted.
void Arrangement::cut(int source, double at, OdGePoint2d point) {
  if (cuts_.size() == mostCuts) throw Interrupted();
  cuts_.push_back({source, at, point});
}

void Arrangement::pollCancellation(size_t found) {
  if (found > mostCuts) throw Interrupted();
  poll_();
}

// firstNew is 0 to test all pairs, or the first new source to test just the pairs that include a
// new one. Boxes grown by the weld distance find candidates; cutWhereTheyMeet() does the exact
// work. Pairs with a spline are collected first, because a spline can have many boxes and would
// otherwise be intersected with the same partner repeatedly.
void Arrangement::findCuts(size_t firstNew) {
  const OdGeVector2d around(weld_, weld_);
  auto reachOf = [&](size_t i) {
    const OdGeBoundBlock2d box = boxOf(sources_[i]);
    return OdGeExtents2d{box.minPoint - around, box.maxPoint + around};
  };
  const auto isSpline = [&](size_t i) {
    return sources_[i].curve >= 0 && curves_[sources_[i].curve].shape.kind == PlanarShape::nurbs;
  };
  std::vector<EdgeTree::Entry> entries;
  entries.reserve(sources_.size());
  for (size_t i = 0; i < sources_.size(); ++i) {
    if (sources_[i].isPoint) continue;
    if (!isSpline(i)) {
      entries.push_back({reachOf(i), int(i)});
      continue;
    }
    // One box per Bézier piece: the box of a whole long spline could cover half the drawing.
    for (const Bezier& piece : shapeOf(sources_[i]).data->beziers()) {
      const OdGeExtents3d box = piece.box();
      entries.push_back({{box.minPoint.convert2d() - around, box.maxPoint.convert2d() + around}, int(i)});
    }
    // Self-intersections of older splines were cut in the first pass. Their parameters are also
    // kept in crossings, where cutWhereTheyPart() looks for possible ends of an overlap.
    if (i < firstNew) continue;
    OdArray<OdGeMeeting2d> found;
    meetItself(shapeOf(sources_[i]), weld_, found, [this](size_t found) { pollCancellation(found); });
    for (const auto& m : found) {
      cut(int(i), m.t1, m.point);
      curves_[sources_[i].curve].crossings.append(m.t1);
    }
    poll_();
  }
  const EdgeTree tree(std::move(entries));
  poll_();
  std::vector<std::pair<int, int>> withSplines;  // computed once per pair
  const auto keepEachOnce = [&] {
    std::ranges::sort(withSplines);
    withSplines.erase(std::ranges::unique(withSplines).begin(), withSplines.end());
  };
  const auto met = [&](int a, int b) {
    if (!isSpline(a) && !isSpline(b)) {
      cutWhereTheyMeet(a, b);
    } else if (a != b) {
      // Duplicates are removed whenever the list is full, before it may grow, so memory follows
      // the number of distinct pairs. With 64 entries of which 10 differ, room is made for 2 * 10
      // + 64 = 84.
      if (withSplines.size() == withSplines.capacity()) {
        keepEachOnce();
        withSplines.reserve(2 * withSplines.size() + 64);
      }
      withSplines.push_back({a, b});
    }
  };
  if (firstNew == 0) {
    size_t count = 0;
    tree.visitPairs([&](int a, int b) {
      if (++count % 64 == 0) poll_();
      met(std::max(a, b), std::min(a, b));
    });
  }
  for (int i = int(firstNew); firstNew > 0 && i < int(sources_.size()); ++i) {
    poll_();
    if (sources_[i].isPoint) continue;
    tree.visit(reachOf(i), [&](int k) {
      // Two new segments could find each other from both sides; k < i keeps one of the two and
      // leaves out the segment itself.
      if (k < i) met(i, k);
    });
  }
  keepEachOnce();
  for (const auto& [a, b] : withSplines) cutWhereTheyMeet(a, b);
}

// Edges are split at their own ends anyway.
static bool isOwnEnd(const PlanarShape& shape, double t, OdGePoint2d p) {
  // A closed curve has no ends to be split at, so a cut at its start has to be stored. For open
  // curves the comparison is exact: a point merely close to an end is still cut, and is left to
  // welding.
  if (shape.closed || (t != shape.lo && t != shape.hi)) return false;
  OdGePoint2d end = shape.ends[t == shape.lo ? 0 : 1];
  return end.x == p.x && end.y == p.y;
}

// Whether two segments meet only at a common end, which they leave in clearly different directions.
static bool meetAtEndsOnly(const OdGePoint2d (&a)[2], const OdGePoint2d (&b)[2], double weldDistance) {
  const auto isSame = [](OdGePoint2d p, OdGePoint2d q) { return p.x == q.x && p.y == q.y; };
  if (!isSame(a[0], b[0]) && !isSame(a[0], b[1]) && !isSame(a[1], b[0]) && !isSame(a[1], b[1])) return false;
  const OdGeVector2d u = a[1] - a[0], v = b[1] - b[0];
  // Compares squares: each segment must be longer than 100 weld distances, and the sine of the
  // angle above 0.1, about 6 degrees. Below that, the segments could stay close to each other well
  // beyond the common end, and they need the full test.
  const double across = u.crossProduct(v), shortest = std::min(u.lengthSqrd(), v.lengthSqrd());
  return shortest > 1e4 * weldDistance * weldDistance && across * across > 0.01 * u.lengthSqrd() * v.lengthSqrd();
}

// Whether segment a is clearly on one side of the line through segment b.
static bool isBeside(const OdGePoint2d (&a)[2], const OdGePoint2d (&b)[2], double weldDistance) {
  // The cross product is the distance to the line times the length of v. Squaring avoids the root:
  // with weld distance 0.01 and length 10, both products must exceed 2 * 0.01 * 10 = 0.2 in size
  // and have the same sign.
  const OdGeVector2d v = b[1] - b[0];
  const double first = v.crossProduct(a[0] - b[0]), second = v.crossProduct(a[1] - b[0]);
  const double nearest = std::min(std::abs(first), std::abs(second));
  return (first > 0) == (second > 0) && nearest * nearest > 4 * weldDistance * weldDistance * v.lengthSqrd();
}

// Whether two conics are disjoint because one surrounds the other or both are far apart.
bool Arrangement::areApart(const Curve& a, const Curve& b) const {
  if (a.shape.kind != PlanarShape::conic || b.shape.kind != PlanarShape::conic) return false;
  // For concentric circles of radius 3 and 5 with weld distance 0.1, 0 + 3 + 0.2 < 5 holds, so the
  // first lies within the second. Arcs are judged by their full conic, which can miss a disjoint
  // pair but not invent one.
  const double distance = a.shape.origin.distanceTo(b.shape.origin), gap = 2 * weld_;
  return distance + a.most + gap < b.least || distance + b.most + gap < a.least || a.most + b.most + gap < distance;
}

void Arrangement::cutWhereTheyMeet(int a, int b) {
  const bool areSegments = sources_[a].curve < 0 && sources_[b].curve < 0;
  if (areSegments) {  // quick rejection of most pairs
    const auto &one = sources_[a].ends, &other = sources_[b].ends;
    if (isBeside(one, other, weld_) || isBeside(other, one, weld_) || meetAtEndsOnly(one, other, weld_)) return;
  }
  if (sources_[a].curve >= 0 && sources_[b].curve >= 0 &&
      areApart(curves_[sources_[a].curve], curves_[sources_[b].curve]))
    return;
  const PlanarShape first = shapeOf(sources_[a]), second = shapeOf(sources_[b]);
  bool overlap = false;
  meetings_.clear();
  if (!areSegments) poll_();
  meetInOrder(first, second, weld_, meetings_, overlap, [this](size_t found) { pollCancellation(found); });
  for (const auto& m : meetings_) {
    if (!isOwnEnd(first, m.t1, m.point)) cut(a, m.t1, m.point);
    if (!isOwnEnd(second, m.t2, m.point)) cut(b, m.t2, m.point);
  }
  if (overlap) {
    cutWhereTheyPart(a, b);
    cutWhereTheyPart(b, a);
  }
}

// Splits overlapping curves where their common stretch may end: at the ends of either curve, at knots, and where a
// spline intersects itself.
void Arrangement::cutWhereTheyPart(int a, int b) {
  const PlanarShape shape = shapeOf(sources_[a]), other = shapeOf(sources_[b]);
  OdGeDoubleArray places{shape.lo, shape.hi};
  if (shape.kind == PlanarShape::nurbs) {
    places = shape.data->knots.distinct();
    places.append(curves_[sources_[a].curve].crossings);
  }
  for (double t : places) {
    poll_();
    if (t < shape.lo || t > shape.hi) continue;
    // Takes the stored end where there is one: isOwnEnd() compares exactly, and an evaluated point
    // could differ in the last digit.
    OdGePoint2d p = t == shape.lo ? shape.ends[0] : t == shape.hi ? shape.ends[1] : shape.evaluate(t);
    double there = other.closestTo(p);
    if (other.evaluate(there).distanceTo(p) > weld_) continue;
    if (!isOwnEnd(shape, t, p)) cut(a, t, p);
    if (!isOwnEnd(other, there, p)) cut(b, there, p);
  }
}

void Arrangement::divide() {
  // A counting sort. With three sources, cuts of sources 0, 2, 0 give start = {0, 2, 2, 3} and
  // order = {0, 2, 1}: source 0 owns the first two places, source 1 none.
  std::vector<int> start(sources_.size() + 1, 0), order(cuts_.size());  // indices of the cuts, grouped by source
  for (const Cut& cut : cuts_) ++start[cut.source + 1];
  std::partial_sum(start.begin(), start.end(), start.begin());
  std::vector<int> filled(start.begin(), start.end() - 1);
  for (int i = 0; i < int(cuts_.size()); ++i) order[filled[cuts_[i].source]++] = i;
  poll_();

  struct Place {
    double at;
    WeldPoint point;
  };
  std::vector<Place> places;  // ends and cuts of one source
  std::vector<Stop> stops;    // ends and cuts of all sources
  std::vector<WeldPoint> points;
  std::vector<std::pair<int, int>> same;
  stops.reserve(cuts_.size() + 2 * sources_.size());
  points.reserve(stops.capacity());
  for (int i = 0; i < int(sources_.size()); ++i) {
    const PlanarShape shape = shapeOf(sources_[i]);
    places.clear();
    for (int k = start[i]; k < start[i + 1]; ++k) {
      const Cut& cut = cuts_[order[k]];
      // A closed curve has two parameters for its start: use the lower one.
      const bool isRoundAgain = shape.closed && cut.at >= shape.lo + Oda2PI;
      places.push_back({isRoundAgain ? cut.at - Oda2PI : cut.at, {cut.point}});
    }
    // Open curves contribute both ends as fixed points. A closed one uses its start only if
    // nothing cuts it, as a vertex there would split it for no reason.
    if (!shape.closed || places.empty()) places.push_back({shape.lo, {shape.ends[0], !shape.closed}});
    if (!shape.closed) places.push_back({shape.hi, {shape.ends[1], true}});
    std::sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
      return a.at != b.at ? a.at < b.at : a.point.fixed > b.point.fixed;
    });
    // From here on start[i] counts stops instead of cuts. One array is enough because the cuts of
    // source i have been read by now, and the entry for i + 1 is still the old one.
    start[i] = int(stops.size());
    for (const Place& place : places) {
      const int number = int(stops.size());
      if (number > start[i] && (place.at == stops.back().at || sources_[i].isPoint))
        same.push_back({number - 1, number});
      stops.push_back({place.at, -1});
      points.push_back(place.point);
    }
  }
  start.back() = int(stops.size());
  poll_();
  vertices_ = weld(points, weld_, poll_, same);
  for (size_t i = 0; i < stops.size(); ++i) stops[i].vertex = points[i].group;
  points = {};
  poll_();
  edges_.clear();
  shared_.clear();
  edges_.reserve(stops.size() - sources_.size());
  for (int i = 0; i < int(sources_.size()); ++i) addPieces(i, {stops.data() + start[i], stops.data() + start[i + 1]});
  dropCoincident();
}

void Arrangement::addPieces(int number, std::span<const Stop> stops) {
  const PlanarShape shape = shapeOf(sources_[number]);
  auto isPoint = [&](const Stop& a, double to) {  // and doesn't leave the vertex and return to it
    if (shape.kind == PlanarShape::line) return true;
    return shape.evaluate((a.at + to) / 2).distanceTo(vertices_[a.vertex]) <= 2 * weld_;
  };
  kept_.clear();
  // Skips stops that stay at the vertex last kept. If the skipped one is the curve's end, it
  // replaces the last: stops at 0, 4.999 and 5 with the last two welded give one piece from 0 to
  // 5. The first stop isn't replaced, so the piece keeps the start of the curve.
  for (const Stop& stop : stops) {
    if (kept_.empty() || kept_.back().vertex != stop.vertex || !isPoint(kept_.back(), stop.at))
      kept_.push_back(stop);
    else if (stop.at == shape.hi && kept_.size() > 1)
      kept_.back() = stop;
  }
  // On a closed curve the last stop can be the same place as the first. The first is repeated one
  // turn later to close the ring, so a circle with one cut becomes one edge that starts and ends
  // at the same vertex.
  if (shape.closed) {
    if (kept_.size() > 1 && kept_.back().vertex == kept_.front().vertex &&
        isPoint(kept_.back(), kept_.front().at + Oda2PI)) {
      kept_.pop_back();
    }
    kept_.push_back({kept_.front().at + Oda2PI, kept_.front().vertex});
    if (kept_.size() == 2 && isPoint(kept_[0], kept_[1].at)) return;
  }
  for (size_t i = 0; i + 1 < kept_.size(); ++i) {
    const Stop &a = kept_[i], &b = kept_[i + 1];
    Edge edge{number, {a.vertex, b.vertex}, -1, a.at, b.at, nullptr};
    if (shape.kind != PlanarShape::line) {
      poll_();
      edge.curve = curves_[sources_[number].curve].curve->trimmed(a.at, b.at);
      if (!edge.curve) continue;
      OdGePoint2d start;
      edge.curve->hasStartPoint(start);
      // The area between the piece and its chord, signed by direction. traceContours() adds it to
      // the area of the polygon through the vertices.
      edge.bow = edge.curve->sweptArea(start);
    }
    edges_.push_back(std::move(edge));
  }
}

// Expects edges with the same two vertices, as dropCoincident() passes them; two segments then
// need no further test. The second sample tells apart curves that come close in the middle alone.
bool Arrangement::coincide(const Edge& a, const Edge& b) const {
  if (!a.curve && !b.curve) return true;
  auto runsAlong = [this](const Edge& x, const Edge& y) {
    for (double f : {0.5, 0.25}) {
      if (curveOf(y)->distanceTo(x.curve->evalPoint(x.from + (x.to - x.from) * f)) > 2 * weld_) return false;
    }
    return true;
  };
  // The parameters of a segment's piece refer to its source, not to the piece itself.
  return !b.curve ? runsAlong(a, b) : runsAlong(b, a);
}

void Arrangement::addLoopsOf(const Edge& other, Edge& edge) {
  if (loopsOn(other).empty()) return;
  // The loops of a source are shared by its pieces, so an edge that gains loops first gets its own
  // copy in shared_.
  if (edge.shared < 0) {
    shared_.push_back(sources_[edge.source].loops);
    edge.shared = int(shared_.size()) - 1;
  }
  // Asked for again, because growing shared_ may have moved the list that loopsOn() refers to.
  const std::vector<int>& more = loopsOn(other);
  shared_[edge.shared].insert(shared_[edge.shared].end(), more.begin(), more.end());
}

// Of coincident pieces keeps the one that was drawn first.
void Arrangement::dropCoincident() {
  auto ends = [this](int i) { return std::minmax(edges_[i].vertex[0], edges_[i].vertex[1]); };
  std::vector<int> start(vertices_.size() + 1, 0), order(edges_.size());  // edges sorted by their lower vertex
  for (int i = 0; i < int(edges_.size()); ++i) ++start[ends(i).first + 1];
  std::partial_sum(start.begin(), start.end(), start.begin());
  std::vector<int> filled(start.begin(), start.end() - 1);
  for (int i = 0; i < int(edges_.size()); ++i) order[filled[ends(i).first]++] = i;
  poll_();
  std::vector<bool> dropped(edges_.size());
  for (size_t v = 0; v < vertices_.size(); ++v) {
    const auto begin = order.begin() + start[v], end = order.begin() + start[v + 1];
    if (end - begin < 2) continue;
    // Edges with equal ends become neighbours, lowest index first. With edges 3 and 7 both between
    // vertices 2 and 5, 7 is compared with 3; if they coincide it is dropped and leaves its loops
    // to 3.
    std::sort(begin, end, [&](int a, int b) { return std::pair(ends(a).second, a) < std::pair(ends(b).second, b); });
    for (auto one = begin, first = begin; one != end; ++one) {
      if (ends(*one).second != ends(*first).second) first = one;
      for (auto other = first; other != one && !dropped[*one]; ++other) {
        if (dropped[*other] || !coincide(edges_[*other], edges_[*one])) continue;
        addLoopsOf(edges_[*one], edges_[*other]);
        dropped[*one] = true;
      }
    }
  }
  dropEdges(dropped);
}
// Keeps the order of the remaining edges but renumbers them, so tables indexed by edge or
// half-edge have to be built anew afterwards.
void Arrangement::dropEdges(const std::vector<bool>& dropped) {
  size_t kept = 0;
  for (size_t i = 0; i < edges_.size(); ++i) {
    if (!dropped[i] && kept++ != i) edges_[kept - 1] = std::move(edges_[i]);
  }
  edges_.resize(kept);
}

// Looks for vertices with a single edge. Pairs of such ends are bridged first; for an end left
// over, wallBefore() picks an edge to join it to. The new segments stand in sources_ from
// firstGap_ on, by which drawnAlong() recognizes them, and true tells the constructor to cut and
// divide again.
bool Arrangement::closeGaps(double gap) {
  connectVertices();
  std::vector<FreeEnd> ends;
  std::vector<int> vertices;
  for (size_t v = 0; v < vertices_.size(); ++v) {
    if (aroundStart_[v + 1] - aroundStart_[v] != 1) continue;
    int half = around_[aroundStart_[v]];
    ends.push_back({vertices_[v], half >> 1, end(half), curveOf(edges_[half >> 1])->length()});
    vertices.push_back(int(v));
  }
  auto tagOf = [&](int edge) { return sources_[edges_[edge].source].tag; };
  firstGap_ = int(sources_.size());
  auto join = [&](OdGePoint2d from, OdGePoint2d to, OdDbObjectId tag, OdDbObjectId other) {
    addSource(OdGeLineSeg2d(from, to), tag.isNull() ? other : tag);
  };
  std::vector<bool> joined(ends.size());
  for (auto [a, b] : pairFreeEnds(ends, gap, poll_)) {
    joined[a] = joined[b] = true;
    join(ends[a].point, ends[b].point, tagOf(ends[a].edge), tagOf(ends[b].edge));
  }
  if (std::find(joined.begin(), joined.end(), false) != joined.end()) {
    std::vector<EdgeTree::Entry> entries;
    for (int i = 0; i < int(edges_.size()); ++i) entries.push_back({boxOf(edges_[i]), i});
    const EdgeTree walls(std::move(entries));
    for (size_t i = 0; i < ends.size(); ++i) {
      poll_();
      const int wall = joined[i] ? -1 : wallBefore(vertices[i], gap, walls);
      if (wall >= 0)
        join(ends[i].point, curveOf(edges_[wall])->closestPointTo(ends[i].point), tagOf(ends[i].edge), tagOf(wall));
    }
  }
  return int(sources_.size()) > firstGap_;
}

// The edge that a free end almost reaches, or -1. Also -1 if the end only overshoots an edge that it has just crossed.
int Arrangement::wallBefore(int freeEnd, double gap, const EdgeTree& walls) const {
  constexpr size_t mostEdges = 64;  // limit of the search back along the path
  std::vector<std::pair<int, double>> open{{freeEnd, 0}};
  std::vector<int> own;  // edges on the path to this end
  // Searches back from the free end and collects the edges that start within twice the gap along
  // the path; these must not serve as the wall. A branching vertex within the gap means that the
  // end already sticks out past another edge.
  for (size_t at = 0; at < open.size(); ++at) {
    auto [v, distance] = open[at];
    if (distance <= gap && aroundStart_[v + 1] - aroundStart_[v] > 2) return -1;
    for (int i = aroundStart_[v]; i < aroundStart_[v + 1]; ++i) {
      const int edge = around_[i] >> 1;
      if (std::find(own.begin(), own.end(), edge) != own.end()) continue;
      if (own.size() == mostEdges) return -1;
      own.push_back(edge);
      const double length = distance + curveOf(edges_[edge])->length();
      if (length < 2 * gap) open.push_back({end(around_[i]), length});
    }
  }
  const OdGePoint2d p = vertices_[freeEnd];
  double distance = std::nextafter(gap, 2 * gap);
  return walls.nearest(
      p, 1,
      [&](int i) {
        const bool isOwn = std::find(own.begin(), own.end(), i) != own.end();
        return isOwn ? std::numeric_limits<double>::infinity() : curveOf(edges_[i])->distanceTo(p);
      },
      distance);
}

// Lists the half-edges that leave each vertex: those of v lie in around_ from aroundStart_[v] up
// to, but not including, aroundStart_[v + 1]. While blocks_ is empty every edge counts, later just
// those in a block. An edge from a vertex to itself appears there twice, once per direction.
void Arrangement::connectVertices() {
  aroundStart_.assign(vertices_.size() + 1, 0);
  bool blocksKnown = !blocks_.empty();
  auto counts = [&](const Edge& edge) { return !blocksKnown || edge.block >= 0; };
  for (const Edge& edge : edges_) {
    if (counts(edge)) {
      ++aroundStart_[edge.vertex[0] + 1];
      ++aroundStart_[edge.vertex[1] + 1];
    }
  }
  std::partial_sum(aroundStart_.begin(), aroundStart_.end(), aroundStart_.begin());
  around_.resize(aroundStart_.back());
  std::vector<int> filled(aroundStart_.begin(), aroundStart_.end() - 1);
  for (int h = 0; h < int(2 * edges_.size()); ++h) {
    if (counts(edges_[h >> 1])) around_[filled[start(h)]++] = h;
  }
}

// Finds biconnected components by depth-first search: the edges found since a branch began form a block if the branch
// leads back no further than to its start. A block with a single edge is a bridge or a dangling edge.
void Arrangement::findBlocks() {
  blocks_.clear();
  for (Edge& edge : edges_) edge.block = -1;
  connectVertices();
  // found numbers the vertices in the order of discovery, from 1, with 0 for not yet reached;
  // reach is the lowest number that a branch gets back to. The search keeps its own stack in path,
  // so long chains of edges can't exhaust the call stack.
  std::vector<int> found(vertices_.size(), 0), reach(vertices_.size(), 0), open;  // open: not yet in a block
  struct Step {
    int vertex, by, next;
  };
  std::vector<Step> path;
  int count = 0;
  auto closeBlock = [&](int first) {
    // For a triangle with a tail, the tail is closed alone and keeps block -1, while the three
    // sides come off together as one block.
    if (open.back() == first) {
      open.pop_back();
      return;
    }
    int edge;
    do {
      edge = open.back();
      open.pop_back();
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
        // Compares edges, not just vertices: a second edge between the same two vertices leads
        // back and so closes a block.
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
      // Nothing beyond this vertex leads further back than to it, so the edges found since `by`
      // touch the rest there alone.
      if (reach[v] >= found[before]) closeBlock(by);
    }
  }
  connectVertices();  // again, without the edges that enclose nothing
}

OdGeVector2d Arrangement::leaving(int half) const {
  const EdgeCurve along = curveOf(edges_[half >> 1]);
  const OdGeCurve2d& curve = *along;
  OdGeInterval range = curve.getInterval();
  double from = half & 1 ? range.upperBound() : range.lowerBound(), sign = half & 1 ? -1 : 1;
  OdGeVector2d d = curve.firstDeriv(from) * sign;
  // The derivative is zero where control points coincide.
  for (double f = 1e-6; f < 1 && d.length() <= 1e-12 * range.length(); f *= 4) {
    d = curve.evalPoint(from + sign * f * range.length()) - curve.evalPoint(from);
  }
  return d;
}

// Positive if b leaves counter-clockwise of a, for edges that leave a vertex in almost the same direction. They don't
// cross, so comparing them at equal distances from the vertex is enough.
double Arrangement::bend(int a, int b) const {
  struct EdgeStart {
    const OdGeCurve2d& curve;
    OdGePoint2d start;
    double from, to;
    OdGeVector2d at(double t) const { return curve.evalPoint(t) - start; }
  };
  const EdgeCurve curveA = curveOf(edges_[a >> 1]), curveB = curveOf(edges_[b >> 1]);
  auto startOf = [this](int half, const OdGeCurve2d& curve) {
    OdGeInterval range = curve.getInterval();
    double from = half & 1 ? range.upperBound() : range.lowerBound(), extent = range.length() * (half & 1 ? -1 : 1);
    OdGeVector2d direction = leaving(half);
    auto turnsAway = [&](double t) {  // by more than 60 degrees
      OdGeVector2d d = curve.firstDeriv(t) * (half & 1 ? -1 : 1);
      return d.dotProduct(direction) < 0.5 * d.length() * direction.length();
    };
    // Shortens the stretch until the curve keeps roughly to its first direction, so that the
    // distance from the vertex grows along it. The bisection in pointAt relies on this.
    for (int i = 0; i < 40 && (turnsAway(from + extent) || turnsAway(from + extent / 2)); ++i) extent /= 2;
    return EdgeStart{curve, curve.evalPoint(from), from, from + extent};
  };
  EdgeStart edgeA = startOf(a, *curveA), edgeB = startOf(b, *curveB);
  double radius = 0.9 * std::min(edgeA.at(edgeA.to).length(), edgeB.at(edgeB.to).length());
  auto pointAt = [radius](const EdgeStart& edge) {
    double near = edge.from, far = edge.to;
    for (int i = 0; i < 60; ++i) {
      double middle = (near + far) / 2;
      (edge.at(middle).length() < radius ? near : far) = middle;
    }
    return edge.at(far);
  };
  return pointAt(edgeA).crossProduct(pointAt(edgeB));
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
      // Start the circular order at the widest gap, so that edges with similar directions stay neighbours.
      size_t cut = 0;
      // Angles 0.005, 3 and 6.28 have their widest gap between 3 and 6.28. The order then becomes
      // 6.28, 6.288, 9.283, which puts the two almost equal directions side by side.
      double widest = order[0].first + Oda2PI - order.back().first;
      for (size_t i = 1; i < order.size(); ++i) {
        if (double gap = order[i].first - order[i - 1].first; gap > widest) {
          widest = gap;
          cut = i;
        }
      }
      std::rotate(order.begin(), order.begin() + cut, order.end());
      for (auto& [angle, half] : order) {
        if (angle < order[0].first) angle += Oda2PI;
      }
      auto goesBefore = [this](const auto& a, const auto& b) {
        bool straight = !edges_[a.second >> 1].curve && !edges_[b.second >> 1].curve;
        if (straight || std::abs(a.first - b.first) > 0.01) return a.first < b.first;
        return bend(a.second, b.second) > 0;
      };
      // An insertion sort, since goesBefore with its threshold need not be a strict weak ordering,
      // which std::sort requires. The angles have already put the edges nearly in place, so few
      // swaps remain.
      for (size_t i = 1; i < order.size(); ++i) {
        for (size_t k = i; k > 0 && goesBefore(order[k], order[k - 1]); --k) std::swap(order[k], order[k - 1]);
      }
      for (int i = 0; i < count; ++i) around_[first + i] = order[i].second;
    }
    for (int i = 0; i < count; ++i) position_[around_[first + i]] = i;
  }
}

int Arrangement::next(int half) const {
  // Arrives at v and takes the next edge clockwise from the one it came by, which keeps the region
  // on the left. Edges of other blocks at the vertex are passed over. The loop ends at the latest
  // at `back` itself, which is in the same block.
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
    // The area is a fan of triangles from the first vertex, and the bows turn its chords into the
    // real curves. A unit square yields two contours, with area 1 inside and -1 outside.
    for (int at = h; contourOf_[at] < 0; at = next(at)) {
      contourOf_[at] = int(contours_.size());
      contour.area += (vertices_[start(at)] - from).crossProduct(vertices_[end(at)] - from) / 2;
      contour.area += at & 1 ? -edges_[at >> 1].bow : edges_[at >> 1].bow;
    }
    // The outline runs clockwise, with the outside on its left, so its area is negative.
    Block& block = blocks_[number];
    if (block.outline < 0 || contour.area < contours_[block.outline].area) block.outline = int(contours_.size());
    contour.nextOfBlock = block.firstContour;
    block.firstContour = int(contours_.size());
    contours_.push_back(contour);
  }
}

// Edges within the weld distance of each other enclose sliver cells. Users can't pick those, and rounding may have
// swapped their sides. Removes the longest edge of each sliver, which merges it with its neighbour.
bool Arrangement::dissolveThinCells() {
  std::vector<bool> changed(contours_.size()), dropped(edges_.size());
  bool any = false;
  for (int i = 0; i < int(contours_.size()); ++i) {
    if (changed[i] || blocks_[contours_[i].block].outline == i) continue;
    double round = 0, most = -1;
    int longest = -1, h = contours_[i].first;
    do {
      OdGeBoundBlock2d box = boxOf(edges_[h >> 1]);
      double size = box.minPoint.distanceTo(box.maxPoint);
      round += size;
      // Leaves out an edge whose other side already took part in a removal. Contours and areas are
      // still those from before the round, so a cell must not be merged twice; the next round sees
      // the result.
      if (size > most && !changed[contourOf_[h ^ 1]]) {
        most = size;
        longest = h;
      }
      h = next(h);
    } while (h != contours_[i].first);
    // Compares the area with a strip one weld distance wide along the boundary. With weld distance
    // 0.01, a cell of 10 by 0.001 has 0.01 against about 0.2 and goes; one of 10 by 1 stays.
    if (contours_[i].area > weld_ * round || longest < 0) continue;
    changed[i] = changed[contourOf_[longest ^ 1]] = dropped[longest >> 1] = any = true;
    // The rest of the sliver's boundary takes over the loops of the removed edge, so that a walk
    // across it still crosses them.
    for (h = next(longest); h != longest; h = next(h)) addLoopsOf(edges_[longest >> 1], edges_[h >> 1]);
  }
  if (any) dropEdges(dropped);
  return any;
}

void Arrangement::nestBlocks() {
  std::vector<int> order(blocks_.size());
  std::iota(order.begin(), order.end(), 0);
  auto area = [this](int block) { return -contours_[blocks_[block].outline].area; };
  // Largest first: a block can only lie in a cell of a larger one, which has a lower rank and by
  // then already knows its own cell. Equal areas fall back to the index to keep the order fixed.
  std::sort(order.begin(), order.end(), [&](int a, int b) { return area(a) != area(b) ? area(a) > area(b) : a < b; });
  ranks_.resize(blocks_.size());
  for (size_t i = 0; i < order.size(); ++i) ranks_[order[i]] = int(i);

  std::vector<EdgeTree::Entry> entries;
  entries.reserve(edges_.size());
  for (int i = 0; i < int(edges_.size()); ++i) {
    entries.push_back({boxOf(edges_[i]), i, rankOf(i)});
    if (edges_[i].block < 0) continue;
    for (int half : {2 * i, 2 * i + 1}) contours_[contourOf_[half]].box.addExt(entries.back().box);
  }
  tree_ = EdgeTree(std::move(entries));
  for (int number : order) {
    poll_();
    Block& block = blocks_[number];
    const EdgeCurve edge = curveOf(edges_[contours_[block.outline].first >> 1]);
    OdGeInterval range = edge->getInterval();
    // Not the midpoint: other edges often touch there.
    block.cell = cellAround(edge->evalPoint(range.lowerBound() + 0.4142 * range.length()), ranks_[number]);
    if (block.cell < 0) continue;
    int& first = contours_[block.cell].firstInside;
    block.nextInCell = first;
    first = number;
  }
}

// The half-edge on whose left the point is, given the edge nearest to the point. If the nearest place is a vertex,
// compares the directions of all edges there.
int Arrangement::facing(int edge, OdGePoint2d p, int rankBelow, bool& isSure) const {
  const EdgeCurve curve = curveOf(edges_[edge]);
  OdGeInterval range = curve->getInterval();
  double t = curve->closestParamTo(p);
  OdGeVector2d d;
  OdGePoint2d foot = curve->evaluate(t, 1, &d);
  // Away from the ends the side of the tangent decides: the forward half if the point is on its
  // left, else the backward one.
  if (t > range.lowerBound() && t < range.upperBound()) return 2 * edge + (d.crossProduct(p - foot) > 0 ? 0 : 1);

  isSure = false;  // arcs may leave the vertex in the same direction
  int v = edges_[edge].vertex[t > range.lowerBound() ? 1 : 0], first = aroundStart_[v];
  std::vector<std::pair<double, int>> order;
  for (int i = first; i < aroundStart_[v + 1]; ++i) {
    if (rankOf(around_[i] >> 1) < rankBelow) order.push_back({leaving(around_[i]).angle(), around_[i]});
  }
  double angle = (p - foot).angle(), least = 7;
  size_t best = 0;
  for (size_t i = 0; i < order.size(); ++i) {
    // Looks for the edge last passed when turning counter-clockwise up to the point. With edges at
    // 0 and 90 degrees and the point at 45, the differences are 45 and 315, so the edge at 0 wins
    // and has the point on its left. The initial 7 is more than a full turn.
    double past = angle - order[i].first;
    if (past < 0) past += Oda2PI;
    if (past < least) {
      least = past;
      best = i;
    }
  }
  // Consider edges that leave in the same direction but curve towards the point.
  for (size_t i = 1; i < order.size(); ++i) {
    size_t after = (best + 1) % order.size();
    if (std::abs(std::remainder(order[after].first - order[best].first, Oda2PI)) > 0.01) break;
    best = after;
  }
  return order[best].second;
}

int Arrangement::cellAround(OdGePoint2d p, int rankBelow) const {
  double distance = std::numeric_limits<double>::infinity();
  int edge = tree_.nearest(
      p, rankBelow, [&](int i) { return curveOf(edges_[i])->distanceTo(p); }, distance);
  if (edge < 0) return -1;
  bool isSure = true;
  int contour = contourOf_[facing(edge, p, rankBelow, isSure)];
  const Block& block = blocks_[contours_[contour].block];
  // On the left of an outline is the outside of the block, so the point is in whatever cell
  // contains the block, or in none.
  int cell = contour == block.outline ? block.cell : contour;
  // From a distance, the two sides of a tiny cell can't be distinguished.
  return cell < 0 || (isSure ? isInBoxOf(cell, p) : surrounds(cell, p)) ? cell : smallestCellAround(p, rankBelow);
}

bool Arrangement::isInBoxOf(int contour, OdGePoint2d p) const {
  const OdGeBoundBlock2d& box = contours_[contour].box;
  return p.x >= box.minPoint.x - weld_ && p.x <= box.maxPoint.x + weld_ && p.y >= box.minPoint.y - weld_ &&
         p.y <= box.maxPoint.y + weld_;
}

// Slow but independent of the nearest edge: tries the cells of all blocks below the given rank.
// The box and area comparisons come first because surrounds() walks the whole contour.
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
  int h = contours_[contour].first;
  do {
    const Edge& edge = edges_[h >> 1];
    if (!edge.curve) {
      inside.add(OdGeLineSeg2d(vertices_[start(h)], vertices_[end(h)]));
    } else if (h & 1) {
      inside.add(edge.curve->copy()->reverseParam());
    } else {
      inside.add(*edge.curve);
    }
    h = next(h);
  } while (h != contours_[contour].first);
  inside.close();
  return inside.isInside();
}

// A stretch of one source, possibly joined from several edges. from and to keep the source's own
// direction, even when the loop runs against it and `reversed` is set.
struct Arrangement::Piece {
  int source;
  double from, to;
  int start, end;  // vertices, in the direction of the loop
  bool reversed;
};

// Whether b continues a on the same drawn edge.
bool Arrangement::follows(const Piece& a, const Piece& b) const {
  if (a.source != b.source || a.reversed != b.reversed) return false;
  // Running backwards, a lies above b in the source's parameters, so a.from has to meet b.to. On
  // closed curves the two may be whole turns apart.
  double step = a.reversed ? a.from - b.to : b.from - a.to;
  const int curve = sources_[a.source].curve;
  return step == 0 || (curve >= 0 && curves_[curve].shape.closed && std::abs(std::remainder(step, Oda2PI)) < 1e-12);
}

OdGeCurve2dPtr Arrangement::curveOf(const Piece& piece) const {
  const int number = sources_[piece.source].curve;
  if (number < 0) return std::make_unique<OdGeLineSeg2d>(vertices_[piece.start], vertices_[piece.end]);
  const PlanarShape& shape = curves_[number].shape;
  const OdGeCurve2dPtr& drawn = curves_[number].curve;
  bool whole = shape.closed ? piece.to - piece.from > Oda2PI - 1e-12 : piece.from == shape.lo && piece.to == shape.hi;
  // Merging can push the range out of the first turn; whole turns are taken off again, so that a
  // start at 7 becomes 0.717.
  double turns = shape.closed ? std::floor(piece.from / Oda2PI) * Oda2PI : 0;
  OdGeCurve2dPtr curve = whole ? drawn->copy() : drawn->trimmed(piece.from - turns, piece.to - turns);
  if (piece.reversed) curve->reverseParam();
  return curve;
}

// The edges of a contour. Pieces of one drawn edge are merged again if only other parts of the drawing had split it.
OdGeHatchLoop Arrangement::drawnAlong(const std::vector<int>& halves) const {
  std::vector<Piece> pieces;
  for (int half : halves) {
    const Edge& edge = edges_[half >> 1];
    pieces.push_back({edge.source, edge.from, edge.to, start(half), end(half), bool(half & 1)});
  }
  // Starts the loop where a drawn edge begins; otherwise one that was split at the first half-edge
  // would come out as two. If all pieces continue each other, as on a whole circle, first reaches
  // the count and the rotation is by zero.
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
    const auto turnsBetween = [](double a, double b) { return Oda2PI * std::round((a - b) / Oda2PI); };  // whole turns
    // The parameters of joined pieces have to run on. If the last piece ends at 6.783 and the next
    // runs from 0.5 to 1, one turn is added and the joined piece ends at 7.283.
    if (last.reversed)
      last.from = piece.from + turnsBetween(last.from, piece.to);
    else
      last.to = piece.to + turnsBetween(last.to, piece.from);
    last.end = piece.end;
  }

  OdGeHatchLoop loop;
  for (const Piece& piece : merged) {
    const Source& source = sources_[piece.source];
    loop.edges.append(curveOf(piece));
    loop.tags.append(source.tag);
    loop.sources.append(source.number);
    // Sources from firstGap_ on were added by closeGaps(), so their length is that of a bridged
    // gap.
    if (piece.source >= firstGap_) loop.widestGap = std::max(loop.widestGap, source.ends[0].distanceTo(source.ends[1]));
  }
  return loop;
}

// The same loop from either of its sides.
OdGeHatchLoop Arrangement::loopOf(int number, int level) const {
  const Contour& contour = contours_[number];
  std::vector<int> halves;
  int h = contour.first;
  do {
    halves.push_back(h);
    h = next(h);
  } while (h != contour.first);
  // An outline is traced with the outside on its left. Reversing the order and flipping each half
  // gives it the direction that the contours of cells have.
  if (blocks_[contour.block].outline == number) {
    std::reverse(halves.begin(), halves.end());
    for (int& half : halves) half ^= 1;
  }
  OdGeHatchLoop loop = drawnAlong(halves);
  loop.level = level;
  loop.putInOrder(weld_);
  return loop;
}

// Walks from cell to cell: across each edge to the neighbouring contour of the same block, and to the outlines of the
// blocks within a cell.
std::vector<bool> Arrangement::filledContours(const std::function<void(int)>& cross,
                                              const std::function<bool()>& isFilled) const {
  struct Step {
    int by;           // edge that was crossed to get here, or -1
    int first, half;  // first half-edge of the contour, and the next one to cross; -1 when finished
    int inside;       // next block inside the cell
  };
  std::vector<bool> filled(contours_.size()), seen(contours_.size());
  std::vector<Step> stack;
  const auto crossAll = [&](int edge) {
    if (edge >= 0)
      for (int loop : loopsOn(edges_[edge])) cross(loop);
  };
  // Asks isFilled() once per contour, on entry, after reporting the loops of the crossed edge.
  // Stepping back reports the same loops again, so a second call of cross has to undo the first,
  // as a toggle does.
  const auto enter = [&](int contour, int by) {
    if (seen[contour]) return;
    crossAll(by);
    seen[contour] = true;
    filled[contour] = isFilled();
    const int first = contours_[contour].first;
    stack.push_back({by, first, first, contours_[contour].firstInside});
  };
  for (const Block& block : blocks_) {
    if (block.cell < 0) enter(block.outline, -1);
    while (!stack.empty()) {
      Step& step = stack.back();
      if (step.half >= 0) {
        const int half = step.half, after = next(half);
        // Updated before enter(), whose push_back may move the steps and invalidate the reference.
        step.half = after == step.first ? -1 : after;
        enter(contourOf_[half ^ 1], half >> 1);
      } else if (step.inside >= 0) {
        const Block& island = blocks_[step.inside];
        step.inside = island.nextInCell;
        enter(island.outline, -1);
      } else {
        crossAll(step.by);
        stack.pop_back();
      }
    }
  }
  return filled;
}

std::vector<OdArray<OdGeCurve2dPtr>> Arrangement::boundsOfFilled(const std::function<void(int)>& cross,
                                                                 const std::function<bool()>& isFilled) const {
  const std::vector<bool> filled = filledContours(cross, isFilled);
  const auto isBound = [&](int half) { return filled[contourOf_[half]] && !filled[contourOf_[half ^ 1]]; };
  std::vector<OdArray<OdGeCurve2dPtr>> bounds;
  std::vector<bool> done(2 * edges_.size());
  for (int first = 0; first < int(2 * edges_.size()); ++first) {
    if (contourOf_[first] < 0 || done[first] || !isBound(first)) continue;
    std::vector<int> halves;
    for (int half = first; !done[half];) {
      halves.push_back(half);
      done[half] = true;
      // Where the next edge has filled regions on both sides, the walk turns further around the
      // same vertex through the neighbouring region until it meets a bound. Adjacent filled cells
      // thus get a common outline.
      half = next(half);
      while (!isBound(half)) half = next(half ^ 1);
    }
    bounds.push_back(std::move(drawnAlong(halves).edges));
  }
  return bounds;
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
    // Counts the cells around this one: 0 for a cell of a block that lies in no other, 1 for a
    // cell of a block inside such a cell.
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
  tree_.visit(near, [&](int i) { onEdge = onEdge || curveOf(edges_[i])->distanceTo(p) <= weld_; });
  if (onEdge) return OdGeLocation::onEdge;
  int cell = cellAround(p, int(blocks_.size()));
  // The nearest edge is ambiguous beside the tip of a thin cell.
  if (cell < 0 || !surrounds(cell, p)) cell = smallestCellAround(p, int(blocks_.size()));
  if (cell < 0) return OdGeLocation::outside;

  loops.append(loopOf(cell, 0));
  std::vector<int> cells{cell};
  // Alternates between the outlines of blocks inside the current cells and the cells of those
  // blocks, one nesting level per round. A square within the found cell gets level 1, and a circle
  // within the square level 2.
  for (int level = 1; !cells.empty(); ++level) {
    std::vector<std::pair<int, int>> inside;  // blocks, sorted by their earliest edge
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
