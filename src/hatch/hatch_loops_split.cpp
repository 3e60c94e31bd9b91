// Cutting the loops of a hatch at picked points, as TRIM does.
#include <optional>

#include "annotation/hatch.h"
#include "geometry/arc2d.h"
#include "geometry/linear2d.h"
#include "hatch/hatch_loops.h"
#include "hatch/loop_builder.h"
#include "hatch/loop_geometry.h"

namespace {

// The hatches that have been cut: a further pick in them cuts on before it removes loops.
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

// Exact: the same edge, whichever way it runs. Else the edge need only lie on one of the curves.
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
    return edge == *curve;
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

// The loop whose edge is nearest; of equally near ones the last that has the point inside. -1 without any.
int pickNearestLoop(OdGePoint2d point, const OdArray<OdGeHatchLoop>& loops) {
  int nearest = -1;
  double best = -1;
  for (int i = 0; i < loops.length(); ++i) {
    const double distance = distanceTo(loops[i].edges, point);
    const bool isNearer = isNear(distance, best)
                              ? OdGeHatchBuilder::pointOnFace(point, loops[i].edges) == OdGeLocation::inside
                              : distance < best;
    if (nearest < 0 || isNearer) nearest = i, best = distance;
  }
  return nearest;
}

OdArray<OdGeHatchLoop> loopsOf(CKvBoundLoopBuilder& builder) {
  return builder.evaluateHatch() == RTNORM ? builder.hatchBuilder()->getLoops() : OdArray<OdGeHatchLoop>();
}

// The entry becomes the loop that was found.
void takeOver(HatchLoopEntry& entry, OdGeHatchLoop& found) {
  HatchLoopInfo& loop = *entry.loop;
  loop.loopType = (loop.loopType | OdDbHatch::kDerived) & ~OdDbHatch::kNotClosed;
  loop.curves = std::move(found.edges);
  loop.vertices.clear(), loop.bulges.clear();
  edgeTypesOfCurves(loop.curves, loop.edgeTypes);
  entry.addBoundaryIds(found.tags);
  entry.isSplit = true;
}

OdGeHatchLoop copyOf(const OdGeHatchLoop& loop) {
  OdGeHatchLoop copy;
  for (const auto& edge : loop.edges) copy.edges.append(edge->copy());
  copy.tags = loop.tags;
  return copy;
}

// A point in a loop that runs counter-clockwise, beside one of its edges.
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
    const bool isRemoved = preferRemoval && removeLoopsAtPoint(point);
    const bool isCut = !isRemoved && splitLoopsAtPoint(point, cutters);
    isSplit |= isCut;
    isChanged |= isRemoved || isCut || (!preferRemoval && removeLoopsAtPoint(point));
  }
  if (isSplit) splitHatchIds.add(hatchId_);
  return isChanged && usableLoopCount() > 0;
}

// One loop stays at least: the one that reaches farthest.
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
    if (distance > best) farthest = &entry, best = distance;
  }
  for (HatchLoopEntry* entry : around) entry->isRemoved = around.size() < count || entry != farthest;
  return !around.empty();
}

bool CKvHatchLoops::splitLoopsAtPoint(OdGePoint2d point, const OdDbObjectIdArray& cutters) {
  bool isSplit = false;
  for (int i = 0; !cutters.isEmpty() && i < int(entries_.size()); ++i) {
    isSplit |= !entries_[i].isSplit && splitLoopAtPoint(i, point, cutters);
  }
  return isSplit;
}

// A loop that was cut takes along what lies in it: islands in the part that is gone would be filled otherwise.
void CKvHatchLoops::cutNested(const OdGeBooleanLoop& around, const OdGeHatchLoop& region, bool keepsRegion) {
  const OdGeBooleanLoop part(region.edges);
  const auto isIn = [](const OdGeBooleanLoop& loop, OdGePoint2d point) {
    double distance;
    return loop.pointLocation(point, distance) == OdGeLocation::inside;
  };
  std::vector<HatchLoopEntry> further;
  for (HatchLoopEntry& entry : entries_) {
    if (!entry.isUsable() || entry.isSplit) continue;
    const OdGeBooleanLoop shape = booleanLoopFromLoop(*entry.loop, normal_);
    if (!around.contains(shape)) continue;
    const int type = entry.loop->loopType;
    if (!keepsRegion && shape.contains(part)) {  // a hole in it
      OdGeHatchLoop hole = copyOf(region);
      takeOver(further.emplace_back(emptyEntry(type, pointIn(region).value_or(entry.loop->seedPoint))), hole);
      entry.isSplit = true;
      continue;
    }
    OdGeHatchBuilder cells(true);
    for (const auto& edge : loopEdgeCurves(*entry.loop, normal_)) cells.addCurve(*edge);
    for (size_t i = 0; i < region.edges.size(); ++i) cells.addCurve(*region.edges[i], region.tags[i]);
    cells.evaluateHatch();
    bool isKept = false;
    for (OdGeHatchLoop& cell : cells.getLoops()) {
      const std::optional<OdGePoint2d> inside = pointIn(cell);
      if (!inside || !isIn(shape, *inside) || isIn(part, *inside) != keepsRegion) continue;
      const bool isWhole = std::none_of(cell.tags.begin(), cell.tags.end(), [](OdDbObjectId tag) { return bool(tag); });
      HatchLoopEntry& target = isKept ? further.emplace_back(emptyEntry(type, *inside)) : entry;
      if (!isWhole || isKept) takeOver(target, cell), target.loop->seedPoint = *inside;
      isKept = true;
    }
    entry.isRemoved = !isKept;
  }
  for (HatchLoopEntry& entry : further) entries_.push_back(std::move(entry));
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

  // The boundary of the entry has no tags, so that its edges can be told from those of the cutting objects.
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

  const OdGeHatchLoop region = copyOf(cell);
  const OdGeBooleanLoop around(boundary);
  if (!cell.tags.contains({})) {  // an island of cutting objects only
    if (OdGeHatchBuilder::pointOnFace(point, cell.edges) != OdGeLocation::inside) {
      takeOver(entry, cell);
      entry.ensureSeedPoint();
      cutNested(around, region, true);
      return true;
    }
    entry.isSplit = true;
    HatchLoopEntry island = emptyEntry(type, seed);
    takeOver(island, cell);
    island.ensureSeedPoint();
    entries_.insert(entries_.begin() + index, std::move(island));
    cutNested(around, region, false);
    return true;
  }

  // What is left of the boundary, and the cutting edges between it and the picked cell, form the new loops.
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
    HatchLoopEntry& target = isChanged ? further.back() : entry;  // the first one stays where the boundary was
    takeOver(target, loop);
    target.ensureSeedPoint(tags);
    isChanged = true;
  }
  for (HatchLoopEntry& piece : further) entries_.insert(entries_.begin() + index, std::move(piece));
  if (isChanged) cutNested(around, region, false);
  return isChanged;
}
