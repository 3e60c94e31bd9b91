/*
 * Decides which closed loops lie inside others. A loop copies its edges, closes the gap between
 * its last and first point, and indexes the edges' boxes in a tree. contains() cuts the other
 * loop's edges where they meet this loop and classifies one point per stretch with holds(), which
 * relies on pointLocation(). depths() applies it to pairs preselected by their boxes, and
 * sortLoops() groups the loops by the resulting counts.
 */
#include "geometry/boolean_loop.h"

#include "geometry/interrupt_poll.h"
#include "geometry/linear2d.h"
#include "geometry/point_in_loop.h"

OdGeBooleanEdge::OdGeBooleanEdge(const OdGeCurve2d& curve, double tol)
    : curve_(curve.copy()), shape_(PlanarShape::of(*curve_)), box_(curve_->orthoBoundBlock()), tol_(tol) {}

OdGeBooleanLoop::OdGeBooleanLoop(const OdArray<OdGeCurve2dPtr>& edges, double tol) {
  OdGePoint2d first, last, start, end;
  for (const auto& edge : edges) {
    // Null edges and edges without two end points are left out.
    if (!edge || !edge->hasStartPoint(start) || !edge->hasEndPoint(end)) continue;
    if (edges_.isEmpty()) first = start;
    append(*edge, tol);
    last = end;
  }
  if (!edges_.isEmpty() && first.distanceTo(last) > tol) append(OdGeLineSeg2d(last, first), tol);
  std::vector<EdgeTree::Entry> boxes;
  // The entries' numbers are indices into edges_, so the closing line must have been appended
  // before.
  for (const auto& edge : edges_) boxes.push_back({edge.box(), int(boxes.size())});
  tree_ = EdgeTree(std::move(boxes));
}
void OdGeBooleanLoop::append(const OdGeCurve2d& curve, double tol) {
  edges_.emplace_back(curve, tol);
  const OdGeBoundBlock2d& box = edges_.last().box();
  extents_.addPoint(box.minPoint);
  extents_.addPoint(box.maxPoint);
}

static double distanceTo(const OdGeExtents2d& box, OdGePoint2d p) {
  return std::hypot(std::max({box.minPoint.x - p.x, p.x - box.maxPoint.x, 0.0}),
                    std::max({box.minPoint.y - p.y, p.y - box.maxPoint.y, 0.0}));
}

OdGeLocation OdGeBooleanLoop::pointLocation(OdGePoint2d point, double& distance) const {
  distance = std::numeric_limits<double>::infinity();
  PointInLoop inside(point);
  for (const auto& edge : edges_) {
    // An edge can't be nearer than its box: with 2 found so far, a box 5 away needs no exact
    // distance. The inside test still needs every edge.
    if (::distanceTo(edge.box(), point) < distance) distance = std::min(distance, edge.curve().distanceTo(point));
    inside.add(edge.curve());
  }
  if (isEmpty()) return OdGeLocation::outside;
  inside.close();
  if (distance <= edges_.first().tolerance()) return OdGeLocation::onEdge;
  return inside.isInside() ? OdGeLocation::inside : OdGeLocation::outside;
}
bool OdGeBooleanLoop::holds(OdGePoint2d point) const {
  double distance;
  return pointLocation(point, distance) != OdGeLocation::outside;
}

// The other loop can only leave this one at an intersection of their edges, so tests one point between each two of
// these.
bool OdGeBooleanLoop::contains(const OdGeBooleanLoop& other) const {
  if (isEmpty() || other.isEmpty()) return false;
  double tol = edges_.first().tolerance();
  const OdGeExtents3d &a = extents_, &b = other.extents_;
  if (b.minPoint.x < a.minPoint.x - tol || b.minPoint.y < a.minPoint.y - tol || b.maxPoint.x > a.maxPoint.x + tol ||
      b.maxPoint.y > a.maxPoint.y + tol) {
    return false;
  }
  bool known = false;  // whether the current stretch is known to be inside
  OdArray<OdGeMeeting2d> meetings;
  OdGeDoubleArray cuts;
  for (const auto& edge : other.edges_) {
    const PlanarShape& shape = edge.shape();
    cuts.clear();
    OdGeExtents2d reach = edge.box();
    reach.minPoint -= OdGeVector2d(tol, tol);
    reach.maxPoint += OdGeVector2d(tol, tol);
    tree_.visit(reach, [&](int i) {
      const OdGeBooleanEdge& mine = edges_[i];
      bool overlap = false;
      meetings.clear();
      meet(shape, mine.shape(), roundingTolerance(tol, shape, mine.shape()), meetings, overlap);
      for (const auto& m : meetings) cuts.append(m.t1);
      if (!overlap) return;
      // A shared stretch may begin or end at an end of my edge, so these ends cut the other edge
      // too.
      for (OdGePoint2d end : mine.shape().ends) cuts.append(shape.closestTo(end));
    });
    bool meets = !cuts.isEmpty();
    // This edge continues a stretch that was tested on an earlier edge, and nothing has been met
    // since.
    if (known && !meets) continue;
    cuts.append(shape.hi);
    std::sort(cuts.begin(), cuts.end());
    double from = shape.lo;
    for (double to : cuts) {
      // With lo 0, hi 1 and the cut 0.25 found twice, this tests 0.125 and 0.625; the duplicate
      // gives no stretch.
      if (to > from && !holds(edge.curve().evalPoint((from + to) / 2))) return false;
      from = std::max(from, to);
    }
    known = !meets;
  }
  return true;
}

OdArray<int> OdGeBooleanHatch::depths(const OdArray<OdGeBooleanLoop>& loops, InterruptPoll* poll) {
  OdArray<int> depths(loops.size(), 0);
  std::vector<EdgeTree::Entry> entries;
  for (int i = 0; i < loops.length(); ++i) {
    OdGeVector2d margin(1e-6, 1e-6);
    const OdGeExtents3d& box = loops[i].extents();
    entries.push_back({{box.minPoint.convert2d() - margin, box.maxPoint.convert2d() + margin}, i});
  }
  EdgeTree tree(std::move(entries));
  for (int i = 0; i < loops.length(); ++i) {
    // The box of a loop that contains this one also holds this corner, give or take the margin, so
    // other loops needn't be tested.
    OdGePoint2d corner = loops[i].extents().minPoint.convert2d();
    tree.visit({corner, corner}, [&](int k) {
      if (poll) (*poll)();
      // Equal loops contain each other. The last condition then leaves the earlier one uncounted:
      // equal loops 0 and 1 alone get depths 0 and 1.
      if (i != k && loops[k].contains(loops[i]) && !(i < k && loops[i].contains(loops[k]))) ++depths[i];
    });
  }
  return depths;
}
bool OdGeBooleanHatch::sortLoops(const OdArray<OdGeBooleanLoop>& loops, std::set<int>& outer, std::set<int>& firstLevel,
                                 std::set<int>& deeper, InterruptPoll* poll) {
  outer.clear();
  firstLevel.clear();
  deeper.clear();
  OdArray<int> found = depths(loops, poll);
  // No loop contains an empty one, so its index lands in outer, and the result is false.
  for (int i = 0; i < found.length(); ++i) (found[i] == 0 ? outer : found[i] == 1 ? firstLevel : deeper).insert(i);
  return std::none_of(loops.begin(), loops.end(), [](const auto& loop) { return loop.isEmpty(); });
}
