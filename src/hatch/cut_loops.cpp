// Trims hatches: cuts their loops at picked points, like TRIM.
#include <map>
#include <optional>

#include "annotation/hatch.h"
#include "boundary/edited_loops.h"
#include "boundary/loop_finder.h"
#include "boundary/loop_geometry.h"
#include "core/user_break.h"
#include "geometry/arc2d.h"
#include "geometry/edge_tree.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/sampling.h"
#include "geometry/tolerances.h"

namespace {

// Hatches that were cut already. Further picks in them cut again before they remove loops.
class SplitHatches {
 public:
  bool contains(OdDbObjectId id) const { return ids_.contains(id); }
  void add(OdDbObjectId id) {
    if (ids_.contains(id)) return;
    if (ids_.size() > most) ids_.clear();
    ids_.append(id);
  }

 private:
  static constexpr size_t most = 256;
  OdDbObjectIdArray ids_;
} splitHatchIds;

bool isNear(double a, double b) {
  const double difference = std::abs(a - b);
  return difference <= 1e-10 || difference <= 1e-10 * std::max(std::abs(a), std::abs(b));
}

bool sameCircle(const OdGeCircArc2d& a, const OdGeCircArc2d& b) {
  return a.center().isEqualTo(b.center()) && isNear(a.radius(), b.radius());
}

bool liesOn(const OdGeCircArc2d& arc, const OdGeCurve2d& other) {
  return other.isOn(arc.startPoint()) && other.isOn(arc.endPoint()) &&
         other.isOn(arc.evalPoint((arc.startAng() + arc.endAng()) / 2));
}

// Overlap test for ellipses and splines.
bool runsAlong(const OdGeCurve2d& edge, const OdGeCurve2d& other, bool exact) {
  constexpr double tolerance = 1e-6;
  const OdGeInterval range = edge.getInterval(), otherRange = other.getInterval();
  if (exact) {
    const auto meets = [&](double end, double otherEnd) {
      return edge.evalPoint(end).distanceTo(other.evalPoint(otherEnd)) <= tolerance;
    };
    const double low = range.lowerBound(), high = range.upperBound();
    const double otherLow = otherRange.lowerBound(), otherHigh = otherRange.upperBound();
    if (!(meets(low, otherLow) && meets(high, otherHigh)) && !(meets(low, otherHigh) && meets(high, otherLow))) {
      return false;
    }
  }
  constexpr double parts[] = {0, 0.3, 0.5, 0.7, 1};
  return std::all_of(std::begin(parts), std::end(parts), [&](double part) {
    return other.distanceTo(edge.evalPoint(range.lowerBound() + part * range.length())) <= tolerance;
  });
}

// With `exact`, finds an identical edge in either direction. Otherwise the edge only needs to be part of one of the
// curves.
bool edgeOverlapsAny(const OdGeCurve2d& edge, const std::vector<const OdGeCurve2d*>& curves, bool exact) {
  return std::any_of(curves.begin(), curves.end(), [&](const OdGeCurve2d* curve) {
    if (curve->type() != edge.type()) return false;
    if (edge.type() == OdGeType::lineSeg) {
      const auto &a = static_cast<const OdGeLineSeg2d&>(edge), &b = static_cast<const OdGeLineSeg2d&>(*curve);
      if (!exact) return b.isOn(a.startPoint()) && b.isOn(a.endPoint());
      return (a.startPoint().isEqualTo(b.startPoint()) && a.endPoint().isEqualTo(b.endPoint())) ||
             (a.startPoint().isEqualTo(b.endPoint()) && a.endPoint().isEqualTo(b.startPoint()));
    }
    if (edge.type() == OdGeType::circArc) {
      const auto &a = static_cast<const OdGeCircArc2d&>(edge), &b = static_cast<const OdGeCircArc2d&>(*curve);
      if (exact) return sameCircle(a, b) && ((a.isClosed() && b.isClosed()) || liesOn(b, a));
      return a.isClosed() ? b.isClosed() && sameCircle(a, b) : liesOn(a, b);
    }
    return runsAlong(edge, *curve, exact);
  });
}

std::vector<const OdGeCurve2d*> pointersTo(const HatchLoopInfo::Curves& curves) {
  std::vector<const OdGeCurve2d*> pointers;
  for (const auto& curve : curves) pointers.push_back(curve.get());
  return pointers;
}

double distanceTo(const HatchLoopInfo::Curves& curves, OdGePoint2d point) {
  double nearest = std::numeric_limits<double>::max();
  for (const auto& curve : curves) nearest = std::min(nearest, curve->distanceTo(point));
  return nearest;
}

// Index of the loop with the nearest edge. If several are equally near, the last one that contains the point. -1 if
// there are no loops.
int pickNearestLoop(OdGePoint2d point, const OdArray<OdGeHatchLoop>& loops) {
  int nearest = -1;
  double best = -1;
  for (int i = 0; i < loops.length(); ++i) {
    const double distance = distanceTo(loops[i].edges, point);
    const bool isNearer = isNear(distance, best)
                              ? OdGeHatchBuilder::pointOnFace(point, loops[i].edges) == OdGeLocation::inside
                              : distance < best;
    if (nearest < 0 || isNearer) {
      nearest = i;
      best = distance;
    }
  }
  return nearest;
}

OdArray<OdGeHatchLoop> loopsOf(CKvBoundLoopBuilder& builder) {
  return builder.evaluateHatch() == RTNORM ? builder.hatchBuilder()->getLoops() : OdArray<OdGeHatchLoop>();
}

// Replaces the loop of the entry with the one that was found.
void takeOver(HatchLoopEntry& entry, OdGeHatchLoop& found) {
  HatchLoopInfo& loop = *entry.loop;
  loop.loopType = (loop.loopType | OdDbHatch::kDerived) & ~OdDbHatch::kNotClosed;
  loop.curves = std::move(found.edges);
  loop.vertices.clear();
  loop.bulges.clear();
  edgeTypesOfCurves(loop.curves, loop.edgeTypes);
  entry.addBoundaryIds(found.tags);
  entry.isSplit = true;
}

bool isIn(const OdGeBooleanLoop& loop, OdGePoint2d point) {
  double distance;
  return loop.pointLocation(point, distance) == OdGeLocation::inside;
}

// Spatial index, since there may be thousands of holes to test for each edge.
class LoopsByPlace {
 public:
  explicit LoopsByPlace(const std::vector<OdGeBooleanLoop>& loops) : loops_(loops) {
    std::vector<EdgeTree::Entry> boxes;
    for (const OdGeBooleanLoop& loop : loops) {
      const OdGeExtents3d& box = loop.extents();
      boxes.push_back({{box.minPoint.convert2d(), box.maxPoint.convert2d()}, int(boxes.size())});
    }
    tree_ = EdgeTree(std::move(boxes));
  }
  int countAround(OdGePoint2d point) const {
    int count = 0;
    tree_.visit({point, point}, [&](int i) { count += isIn(loops_[size_t(i)], point); });
    return count;
  }

 private:
  const std::vector<OdGeBooleanLoop>& loops_;
  EdgeTree tree_;
};

bool runsThrough(const HatchLoopInfo::Curves& edges, const OdGeBooleanLoop& loop) {
  const OdGeExtents3d& box = loop.extents();
  return std::any_of(edges.begin(), edges.end(), [&](const auto& edge) {
    constexpr int parts = 4;
    const OdGeInterval range = edge->getInterval();
    const auto* spline = dynamic_cast<const OdGeNurbCurve2d*>(edge.get());
    const OdGeDoubleArray starts =
        startsOfSampling(range.lowerBound(), range.upperBound(), spline ? &spline->data() : nullptr);
    for (size_t i = 0; i + 1 < starts.size(); ++i) {
      for (int part = 0; part < parts; ++part) {
        const OdGePoint2d p = edge->evalPoint(starts[i] + (starts[i + 1] - starts[i]) * part / parts);
        const bool isNear =
            p.x > box.minPoint.x && p.x < box.maxPoint.x && p.y > box.minPoint.y && p.y < box.maxPoint.y;
        if (isNear && isIn(loop, p)) return true;
      }
    }
    return false;
  });
}

// Splits the edges of all loops at the ends of the others and removes duplicates.
OdGeHatchLoop piecesOf(const OdArray<OdGeHatchLoop>& loops) {
  constexpr double touch = 1e-6;
  const auto around = [](const OdGeExtents2d& box) {
    const OdGeVector2d reach(touch, touch);
    return OdGeExtents2d{box.minPoint - reach, box.maxPoint + reach};
  };
  OdGePoint2dArray ends;
  std::vector<EdgeTree::Entry> places;
  for (const OdGeHatchLoop& loop : loops) {
    for (const auto& edge : loop.edges) {
      const OdGePoint2d end = edge->evalPoint(edge->getInterval().lowerBound());
      places.push_back({{end, end}, ends.length()});
      ends.append(end);
    }
  }
  const EdgeTree tree(std::move(places));
  OdGeHatchLoop pieces;
  std::multimap<double, const OdGeCurve2d*> known;  // sorted by lower left corner
  for (const OdGeHatchLoop& loop : loops) {
    if (isEscTyped()) return {};
    for (size_t i = 0; i < loop.edges.size(); ++i) {
      const OdGeCurve2d& edge = *loop.edges[i];
      const OdGeInterval range = edge.getInterval();
      std::vector<double> cuts{range.lowerBound(), range.upperBound()};
      tree.visit(around(edge.orthoBoundBlock()), [&](int end) {
        if (edge.distanceTo(ends[end]) <= touch) cuts.push_back(edge.closestParamTo(ends[end]));
      });
      std::sort(cuts.begin(), cuts.end());
      for (size_t k = 0; k + 1 < cuts.size(); ++k) {
        if (cuts[k + 1] - cuts[k] <= 1e-9 * range.length()) continue;
        OdGeCurve2dPtr piece = edge.trimmed(cuts[k], cuts[k + 1]);
        if (!piece) continue;
        const double place = orderOf(OdGePoint3d(piece->orthoBoundBlock().minPoint));
        std::vector<const OdGeCurve2d*> there;
        for (auto at = known.lower_bound(place - 2 * touch); at != known.end() && at->first <= place + 2 * touch; ++at)
          there.push_back(at->second);
        if (edgeOverlapsAny(*piece, there, true)) continue;
        known.emplace(place, piece.get());
        pieces.edges.append(std::move(piece));
        pieces.tags.append(loop.tags[i]);
      }
    }
  }
  return pieces;
}

// A point within a counter-clockwise loop, close to one of its edges.
std::optional<OdGePoint2d> pointIn(const OdGeHatchLoop& loop) {
  for (double part = 0.1; part > 1e-6; part /= 8) {
    for (const auto& edge : loop.edges) {
      const OdGeInterval range = edge->getInterval();
      const double middle = (range.lowerBound() + range.upperBound()) / 2;
      const OdGePoint2d p =
          edge->evalPoint(middle) + edge->firstDeriv(middle).normal().perpVector() * (part * edge->length());
      if (OdGeHatchBuilder::pointOnFace(p, loop.edges) == OdGeLocation::inside) return p;
    }
  }
  return {};
}

HatchLoopEntry emptyEntry(int type, OdGePoint2d seed) {
  HatchLoopEntry entry;
  entry.loop = std::make_unique<HatchLoopInfo>(type, HatchLoopInfo::Curves(), OdArray<int>());
  entry.loop->seedPoint = seed;
  return entry;
}

}  // namespace

bool CKvHatchLoops::recomputeLoopsAtPoints(const OdDbHatch& hatch, const OdGePoint3dArray& points,
                                           const OdDbObjectIdArray& given, bool preferRemoval) {
  if (points.isEmpty() || !loadFromHatch(hatch)) return false;
  OdDbObjectIdArray cutters = given;
  if (preferRemoval && splitHatchIds.contains(hatchId_)) {
    preferRemoval = false;
    OdDbObjectIdArray own;
    hatch.getAssocObjIds(own);
    if (!own.isEmpty()) {
      own.append(hatchId_);
      std::erase_if(cutters, [&](OdDbObjectId id) { return own.contains(id); });
    }
  }
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(normal_);
  bool isChanged = false, isSplit = false;
  for (const OdGePoint3d& world : points) {
    const OdGePoint2d point = (toPlane * world).convert2d();
    // The remaining part may be cut again at the next point.
    for (HatchLoopEntry& entry : entries_) entry.isSplit = false;
    const bool isRemoved = preferRemoval && removeLoopsAtPoint(point);
    const bool isCut = !isRemoved && (splitLoopsAtPoint(point, cutters) || cutByOwnBoundary(point, given));
    isSplit |= isCut;
    isChanged |= isRemoved || isCut || (!preferRemoval && removeLoopsAtPoint(point));
  }
  if (isSplit) splitHatchIds.add(hatchId_);
  return isChanged && usableLoopCount() > 0;
}

// The loop that extends farthest always remains.
bool CKvHatchLoops::removeLoopsAtPoint(OdGePoint2d point) {
  const size_t count = usableLoopCount();
  if (count < 2) return false;
  std::vector<HatchLoopEntry*> around;
  HatchLoopEntry* farthest = nullptr;
  double best = -1;
  for (HatchLoopEntry& entry : entries_) {
    double distance = 0;
    if (!entry.isUsable() || !entry.pointInLoop(point, &distance)) continue;
    around.push_back(&entry);
    if (distance > best) {
      farthest = &entry;
      best = distance;
    }
  }
  if (around.size() == count) {
    for (HatchLoopEntry* entry : around) entry->isRemoved = entry != farthest;
    return true;
  }
  // Remove the holes within removed loops.
  std::vector<HatchLoopEntry*> gone;
  for (HatchLoopEntry& entry : entries_) {
    const OdGeBooleanLoop shape = booleanLoopFromLoop(*entry.loop, normal_);
    const auto isAround = [&](const HatchLoopEntry* outer) {
      return outer == &entry || booleanLoopFromLoop(*outer->loop, normal_).contains(shape);
    };
    if (entry.isUsable() && std::any_of(around.begin(), around.end(), isAround)) gone.push_back(&entry);
  }
  if (gone.size() == count) return false;
  for (HatchLoopEntry* entry : gone) entry->isRemoved = true;
  return !gone.empty();
}

bool CKvHatchLoops::splitLoopsAtPoint(OdGePoint2d point, const OdDbObjectIdArray& cutters) {
  bool isSplit = false;
  for (int i = 0; !cutters.isEmpty() && i < int(entries_.size()); ++i) {
    isSplit |= !entries_[i].isSplit && splitLoopAtPoint(i, point, cutters);
  }
  return isSplit;
}

// Removes the picked cell, but not its islands, from a loop and everything in it. Holes in the removed part have to be
// removed as well, or they would be filled.
bool CKvHatchLoops::cutWithContents(const std::vector<int>& members, OdGePoint2d point,
                                    const OdDbObjectIdArray& cutters) {
  std::vector<OdGeBooleanLoop> before, islands;
  CKvBoundLoopBuilder cells(false, true), rest(false, false);
  cells.prepare(normal_);
  rest.prepare(normal_);
  for (int i : members) {
    const HatchLoopInfo& loop = *entries_[i].loop;
    before.push_back(booleanLoopFromLoop(loop, normal_));
    const OdDbObjectId tag = loop.boundaryIds.isEmpty() ? OdDbObjectId() : loop.boundaryIds.first();
    for (const auto& edge : loopEdgeCurves(loop, normal_)) cells.hatchBuilder()->addCurve(*edge, tag);
  }
  cells.addObjects(cutters);
  const OdGeHatchLoop pieces = piecesOf(loopsOf(cells));
  OdArray<OdGeHatchLoop> picked;
  cells.hatchBuilder()->getLoops(point, picked);
  if (picked.isEmpty()) return false;
  const OdGeBooleanLoop outline(picked[0].edges);
  for (const OdGeHatchLoop& loop : picked) {
    if (loop.level == 1) islands.emplace_back(loop.edges);
  }
  const LoopsByPlace own(before), inPicked(islands);
  const auto isFilled = [&](OdGePoint2d p) {
    return own.countAround(p) % 2 == 1 && (!isIn(outline, p) || inPicked.countAround(p));
  };
  for (size_t i = 0; i < pieces.edges.size(); ++i) {
    const OdGeCurve2d& edge = *pieces.edges[i];
    const double middle = (edge.getInterval().lowerBound() + edge.getInterval().upperBound()) / 2;
    const OdGeVector2d aside = edge.firstDeriv(middle).normal().perpVector() * (1e-4 * edge.length());
    if (isFilled(edge.evalPoint(middle) + aside) == isFilled(edge.evalPoint(middle) - aside)) continue;
    rest.hatchBuilder()->addCurve(edge, pieces.tags[i]);
  }
  OdArray<OdGeHatchLoop> left = loopsOf(rest);
  std::erase_if(left, [](const OdGeHatchLoop& loop) { return !loop.closed; });
  if (left.isEmpty()) return false;

  const int type = entries_[members[0]].loop->loopType;
  std::vector<HatchLoopEntry> made;
  for (OdGeHatchLoop& loop : left) {
    loop.putInOrder(1e-6);
    constexpr int places[] = {OdDbHatch::kExternal, OdDbHatch::kOutermost, OdDbHatch::kDefault};
    const int place = loop.level == 0 ? type : (type & ~OdDbHatch::kExternal) | places[std::min(loop.level, 2)];
    HatchLoopEntry& entry = made.emplace_back(emptyEntry(place, pointIn(loop).value_or(OdGePoint2d())));
    for (int i : members) {
      const OdDbObjectIdArray& ids = entries_[i].loop->boundaryIds;
      if (!ids.isEmpty() && loop.tags.contains(ids.first())) entry.addBoundaryIds(ids);
    }
    takeOver(entry, loop);
  }
  for (int i : members) entries_[i].isRemoved = true;
  for (HatchLoopEntry& entry : made) entries_.push_back(std::move(entry));
  return true;
}

std::vector<int> CKvHatchLoops::withLoopsIn(int index) const {
  std::vector<int> members{index};
  const OdGeBooleanLoop around = booleanLoopFromLoop(*entries_[index].loop, normal_);
  for (int i = 0; i < int(entries_.size()); ++i) {
    const HatchLoopEntry& other = entries_[i];
    if (i == index || !other.isUsable() || other.isSplit) continue;
    const OdGeBooleanLoop shape = booleanLoopFromLoop(*other.loop, normal_);
    if (around.contains(shape) ||
        (!shape.contains(around) && runsThrough(loopEdgeCurves(*other.loop, normal_), around))) {
      members.push_back(i);
    }
  }
  return members;
}

// Boundary objects of the hatch may also cross it elsewhere, for example a line that has cut it at one side.
bool CKvHatchLoops::cutByOwnBoundary(OdGePoint2d point, OdDbObjectIdArray cutters) {
  std::erase(cutters, hatchId_);
  if (cutters.isEmpty()) return false;
  std::vector<int> outermost;  // the loop that contains the most others
  int count = 0;
  for (int i = 0; i < int(entries_.size()); ++i) {
    if (!entries_[i].isUsable() || entries_[i].isSplit || !entries_[i].pointInLoop(point)) continue;
    ++count;
    if (std::vector<int> members = withLoopsIn(i); members.size() > outermost.size()) outermost = std::move(members);
  }
  return count % 2 == 1 && cutWithContents(outermost, point, cutters);
}

bool CKvHatchLoops::splitLoopAtPoint(int index, OdGePoint2d point, const OdDbObjectIdArray& cutters) {
  if (index < 0 || index >= int(entries_.size())) return false;
  HatchLoopEntry& entry = entries_[index];
  const int type = entry.loop->loopType;
  const OdGePoint2d seed = entry.loop->seedPoint;
  const bool isClosed = type & OdDbHatch::kDerived || !(type & OdDbHatch::kNotClosed);
  if (entry.isRemoved || !isClosed || !entry.pointInLoop(point)) return false;
  OdDbObjectIdArray foreign = cutters;
  std::erase_if(foreign, [&](OdDbObjectId id) { return id == hatchId_ || entry.loop->boundaryIds.contains(id); });
  if (foreign.isEmpty()) return false;

  // Edges of the entry's own boundary have no tags, to distinguish them from those of the cutting objects.
  const HatchLoopInfo::Curves boundary = loopEdgeCurves(*entry.loop, normal_);
  CKvBoundLoopBuilder cells(false, true);
  cells.prepare(normal_);
  for (const auto& curve : boundary) cells.hatchBuilder()->addCurve(*curve);
  cells.addObjects(foreign);
  OdArray<OdGeHatchLoop> found = loopsOf(cells);
  const int picked = pickNearestLoop(point, found);
  if (picked < 0) return false;
  OdGeHatchLoop& cell = found[picked];
  if (std::none_of(cell.tags.begin(), cell.tags.end(), [](OdDbObjectId tag) { return bool(tag); })) return false;

  const std::vector<int> members = withLoopsIn(index);
  OdArray<OdGeHatchLoop> aroundPoint;
  cells.hatchBuilder()->getLoops(point, aroundPoint);
  if (aroundPoint.length() > 1 || (members.size() > 1 && !aroundPoint.isEmpty())) {
    return cutWithContents(members, point, foreign);
  }

  if (!cell.tags.contains({})) {  // the cell is an island formed only by cutting objects
    if (OdGeHatchBuilder::pointOnFace(point, cell.edges) != OdGeLocation::inside) {
      takeOver(entry, cell);
      entry.ensureSeedPoint();
      return true;
    }
    entry.isSplit = true;
    const int place = type & OdDbHatch::kExternal ? OdDbHatch::kOutermost : OdDbHatch::kDefault;
    HatchLoopEntry island = emptyEntry((type & ~(OdDbHatch::kExternal | OdDbHatch::kOutermost)) | place, seed);
    takeOver(island, cell);
    entries_.insert(entries_.begin() + index, std::move(island));
    return true;
  }

  // The new loops consist of the rest of the boundary and the cutting edges between it and the picked cell.
  const std::vector<const OdGeCurve2d*> whole = pointersTo(boundary);
  std::vector<const OdGeCurve2d*> used;
  for (size_t i = 0; i < cell.edges.size(); ++i) {
    if (!cell.tags[i]) used.push_back(cell.edges[i].get());
  }
  CKvBoundLoopBuilder rest(false, false);
  rest.prepare(normal_);
  for (const OdGeHatchLoop& loop : found) {
    for (size_t i = 0; i < loop.edges.size(); ++i) {
      const OdGeCurve2d& edge = *loop.edges[i];
      const bool isPicked = &loop == &cell, isOwn = !loop.tags[i];
      if (isPicked && isOwn) continue;
      if (!isPicked && !isOwn && !edgeOverlapsAny(edge, whole, false)) continue;
      if (edgeOverlapsAny(edge, used, true)) continue;
      rest.hatchBuilder()->addCurve(edge, loop.tags[i]);
      used.push_back(&edge);
    }
  }
  std::vector<HatchLoopEntry> further;
  bool isChanged = false;
  for (OdGeHatchLoop& loop : loopsOf(rest)) {
    if (!loop.closed) continue;
    const OdArray<OdDbObjectId> tags = loop.tags;
    if (isChanged) further.push_back(emptyEntry(type, seed));
    HatchLoopEntry& target = isChanged ? further.back() : entry;  // the first new loop replaces the old one
    takeOver(target, loop);
    target.ensureSeedPoint(tags);
    isChanged = true;
  }
  for (HatchLoopEntry& piece : further) entries_.insert(entries_.begin() + index, std::move(piece));
  return isChanged;
}
