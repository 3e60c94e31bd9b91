#include "hatch/changed_plan.h"

#include <map>
#include <ranges>

#include "boundary/loop_geometry.h"
#include "geometry/tolerances.h"

namespace {

OdGePoint2d startOf(const OdGeCurve2d& curve) { return curve.evalPoint(curve.getInterval().lowerBound()); }
OdGePoint2d endOf(const OdGeCurve2d& curve) { return curve.evalPoint(curve.getInterval().upperBound()); }
double middleOf(const OdGeCurve2d& curve) {
  return (curve.getInterval().lowerBound() + curve.getInterval().upperBound()) / 2;
}
bool areSame(OdGePoint2d a, OdGePoint2d b) { return isSamePlace(OdGePoint3d(a), OdGePoint3d(b)); }

// Returns 1 if the middle of `part` lies on `whole` and both run in the same direction there, -1 if they run in
// opposite directions, otherwise 0.
int runsAlong(const OdGeCurve2d& part, const OdGeCurve2d& whole) {
  const OdGePoint2d middle = part.evalPoint(middleOf(part));
  const double there = whole.closestParamTo(middle);
  if (!areSame(middle, whole.evalPoint(there))) return 0;
  const OdGeVector2d a = part.firstDeriv(middleOf(part)).normal(), b = whole.firstDeriv(there).normal();
  return std::abs(a.crossProduct(b)) > 1e-3 ? 0 : a.dotProduct(b) > 0 ? 1 : -1;
}

// Signed area of consecutive edges that end where they begin, otherwise 0.
double areaWithin(const OdGeHatchBuilder& builder, size_t from, size_t to) {
  double area = 0;
  for (size_t i = from; i < to; ++i) {
    if (!areSame(endOf(builder.edge(i)), startOf(builder.edge(i + 1 < to ? i + 1 : from)))) return 0;
    area += builder.edge(i).sweptArea(startOf(builder.edge(from)));
  }
  return area;
}

}  // namespace

double areaOf(const HatchLoopInfo::Curves& outline) {
  double area = 0;
  for (const auto& edge : outline) area += edge->sweptArea(startOf(*outline[0]));
  return std::abs(area);
}

bool isSameOutline(const HatchLoopInfo::Curves& a, const HatchLoopInfo::Curves& b, bool mayBeMoved) {
  const OdGeBoundBlock2d boxA = curvesBoundBlock(a), boxB = curvesBoundBlock(b);
  const double tolerance = 1e-6 * boxA.minPoint.distanceTo(boxA.maxPoint), areaA = areaOf(a), areaB = areaOf(b);
  const OdGeVector2d low = boxB.minPoint - boxA.minPoint, high = boxB.maxPoint - boxA.maxPoint;
  return std::abs(areaA - areaB) <= 1e-6 * std::max(areaA, areaB) && (low - high).length() <= tolerance &&
         (mayBeMoved || low.length() <= tolerance);
}

void ChangedPlan::add(OdDbObjectId id, const OdDbEntity* before, const OdDbEntity* now, const OdGeMatrix3d* toWorld) {
  objects_.push_back({before_.hatchBuilder()->edgeCount(), now_.hatchBuilder()->edgeCount(), before != now});
  knowsObjects_ |= before != nullptr;
  if (before) before_.addEntity(*before, id, toWorld);
  if (now) now_.addEntity(*now, id, toWorld);
}

void ChangedPlan::evaluate() {
  const OdGeHatchBuilder& before = *before_.hatchBuilder();
  objects_.push_back({before.edgeCount(), now_.hatchBuilder()->edgeCount(), false});
  before_.evaluateHatch();
  now_.evaluateHatch();
  roomsBefore_ = before.getLoops();
  roomsNow_ = now_.hatchBuilder()->getLoops();
  std::vector<EdgeTree::Entry> places;
  for (size_t i = 0; i < before.edgeCount(); ++i) places.push_back({before.edge(i).orthoBoundBlock(), int(i)});
  places_ = EdgeTree(std::move(places));
  reading(0);
}

const ChangedPlan::Reading& ChangedPlan::reading(size_t number) {
  while (readings_.size() <= number) {
    Reading next;
    next.origins = origins(readings_.empty());
    next.matches = match(next.origins, readings_.size() == 2);
    readings_.push_back(std::move(next));
  }
  return readings_[number];
}

// Matches the edges of an object by their index. If their number has changed, or the object is new, matches them by
// position, since parts of a split or joined wall are still in place. `mayHaveStayed`: also match by position if a
// changed outline covers its former one, as it may only have been reversed.
std::vector<ChangedPlan::Origin> ChangedPlan::origins(bool mayHaveStayed) const {
  const OdGeHatchBuilder &before = *before_.hatchBuilder(), &now = *now_.hatchBuilder();
  std::vector<Origin> origins(now.edgeCount());
  for (size_t i = 0; i + 1 < objects_.size(); ++i) {
    const Object &object = objects_[i], &next = objects_[i + 1];
    const std::ranges::iota_view edges(object.now, next.now);
    const auto hasStayed = [&](size_t k) {
      const int edge = originAt(now.edge(k)).edge;
      return edge >= int(object.before) && edge < int(next.before);
    };
    const bool isByPlace = next.now - object.now != next.before - object.before ||
                           (mayHaveStayed && object.isChanged && std::ranges::all_of(edges, hasStayed));
    // A closed outline was mirrored if its area has changed its sign.
    const double turn =
        object.isChanged ? areaWithin(before, object.before, next.before) * areaWithin(now, object.now, next.now) : 0;
    for (size_t k : edges) {
      const bool canTurn = object.isChanged && !now.edge(k).isClosed();
      const int number = int(object.before + k - object.now);
      origins[k] = isByPlace ? originAt(now.edge(k))
                             : Origin{number, canTurn && turn < 0, object.isChanged, canTurn && turn == 0};
    }
  }
  return origins;
}

ChangedPlan::Origin ChangedPlan::originAt(const OdGeCurve2d& edge) const {
  Origin origin;
  origin.isChanged = origin.isByPlace = true;
  places_.visit(edge.orthoBoundBlock(), [&](int i) {
    const OdGeCurve2d& old = before_.hatchBuilder()->edge(size_t(i));
    int direction = runsAlong(edge, old);
    if (!direction) direction = runsAlong(old, edge);
    if (!direction || (origin.edge >= 0 && origin.edge < i)) return;
    origin.edge = i;
    origin.isReversed = direction < 0;
  });
  return origin;
}

// One third of each side's length counts for the side itself, and one third for each of its two corners. Between
// mirrored edges, the order of the sides at a corner is reversed.
ChangedPlan::Sides ChangedPlan::sidesOf(const OdGeHatchLoop& room, const SideOf& sideOf, const IsMirrored& isMirrored) {
  Sides sides;
  const size_t count = room.edges.size();
  for (size_t i = 0; i < count; ++i) {
    const size_t next = (i + 1) % count;
    const int side = sideOf(*room.edges[i], room.sources[i]), after = sideOf(*room.edges[next], room.sources[next]);
    const double part = room.edges[i]->length() / 3, partAfter = room.edges[next]->length() / 3;
    sides[{side, -1}] += part;
    const bool isTurned = isMirrored(room.sources[i]) && isMirrored(room.sources[next]);
    sides[isTurned ? std::pair(after, side) : std::pair(side, after)] += part + partAfter;
  }
  return sides;
}

std::vector<ChangedPlan::Match> ChangedPlan::match(const std::vector<Origin>& origins, bool isMirrored) const {
  const auto directed = [](int edge, bool isForward) { return 2 * edge + isForward; };
  const auto sideBefore = [&](const OdGeCurve2d& edge, int source) {
    return source < 0 ? -2 : directed(source, runsAlong(edge, before_.hatchBuilder()->edge(size_t(source))) > 0);
  };
  const auto sideNow = [&](const OdGeCurve2d& edge, int source) {
    if (source < 0) return -3;
    const Origin& whole = origins[size_t(source)];
    if (whole.isByPlace) {
      const Origin origin = originAt(edge);
      return origin.edge < 0 ? -3 : directed(origin.edge, !origin.isReversed);
    }
    const bool isTurned = whole.isReversed != (isMirrored && whole.mayBeMirrored);
    return directed(whole.edge, (runsAlong(edge, now_.hatchBuilder()->edge(size_t(source))) > 0) != isTurned);
  };
  const auto isTurned = [&](int source) { return isMirrored && source >= 0 && origins[size_t(source)].isChanged; };
  std::map<Side, std::vector<std::pair<int, double>>> now;  // present rooms with this side, and its weight in each
  std::vector<double> lengths;
  for (const OdGeHatchLoop& room : roomsNow_) {
    double& length = lengths.emplace_back();
    for (const auto& [side, part] : sidesOf(room, sideNow, isTurned)) {
      now[side].push_back({int(lengths.size()) - 1, part});
      length += part;
    }
  }
  std::vector<Match> matches;
  for (const OdGeHatchLoop& room : roomsBefore_) {
    struct Common {
      double length = 0, kept = 0;
      bool hasCorner = false;
    };
    std::map<int, Common> common;  // by present room
    double length = 0;
    for (const auto& [side, part] : sidesOf(room, sideBefore, [](int) { return false; })) {
      length += part;
      const auto there = now.find(side);
      if (there == now.end()) continue;
      for (const auto& [candidate, partNow] : there->second) {
        common[candidate].length += std::min(part, partNow);
        if (side.second == -1)
          common[candidate].kept += 3 * part;
        else
          common[candidate].hasCorner = true;
      }
    }
    Match& best = matches.emplace_back();
    for (const auto& [candidate, shared] : common) {
      const double likeness = shared.length * shared.length / (length * lengths[size_t(candidate)]);
      if (likeness > best.likeness) best = {candidate, likeness, shared.kept / length, shared.hasCorner};
    }
  }
  return matches;
}

// Whether there are no edges left where one of the room's sides was.
bool ChangedPlan::hasLostSide(const OdGeHatchLoop& room) const {
  std::vector<EdgeTree::Entry> places;
  const OdGeHatchBuilder& now = *now_.hatchBuilder();
  for (size_t i = 0; i < now.edgeCount(); ++i) places.push_back({now.edge(i).orthoBoundBlock(), int(i)});
  const EdgeTree tree(std::move(places));
  return std::ranges::any_of(room.edges, [&](const auto& side) {
    OdGePoint2dArray points;
    side->getSamplePoints(8, points);
    return std::none_of(points.begin() + 1, points.end() - 1, [&](OdGePoint2d point) {
      bool isThere = false;
      tree.visit({point, point}, [&](int i) { isThere |= areSame(now.edge(size_t(i)).closestPointTo(point), point); });
      return isThere;
    });
  });
}

ChangedPlan::Match ChangedPlan::matchOf(int room) {
  constexpr size_t readings = 3;  // objects stayed in place where possible, were moved, were mirrored
  constexpr double tolerance = 1e-6;
  Match best;
  for (size_t i = 0; i < readings && best.likeness < 1 - tolerance; ++i) {
    const Match& match = reading(i).matches[size_t(room)];
    if (match.likeness > best.likeness + tolerance) best = match;
  }
  return best;
}

// The only present room of this shape. Null if there are none or several.
const OdGeHatchLoop* ChangedPlan::onlyRoomLike(const OdGeHatchLoop& room) const {
  const OdGeHatchLoop* found = nullptr;
  for (const OdGeHatchLoop& other : roomsNow_) {
    if (!isSameOutline(other.edges, room.edges, true)) continue;
    if (found) return nullptr;
    found = &other;
  }
  return found;
}

const OdGeHatchLoop* ChangedPlan::find(int room, const std::set<int>& together, const IsTaken& isTaken) {
  constexpr double least = 0.4;  // a room that has kept less was moved along walls that continue beyond it
  constexpr double leastWithoutCorner = 0.99;  // two long walls alone also bound the gap within a wall between them
  const Match best = matchOf(room);
  // Shared walls alone don't identify a room, as they continue along its neighbours.
  if (!knowsObjects_ && !best.keepsCorner) return onlyRoomLike(roomsBefore_[room]);
  if (best.part < (best.keepsCorner ? least : leastWithoutCorner)) return nullptr;
  for (int i = 0; i < roomsBefore_.length(); ++i) {
    if (i == room || together.contains(i)) continue;
    const Match match = matchOf(i);
    if (match.room != best.room) continue;
    if (isTaken(roomsBefore_[i]) || (match.part > 0.5 && !hasLostSide(roomsBefore_[i]))) return nullptr;
  }
  return &roomsNow_[size_t(best.room)];
}

bool ChangedPlan::hasOpened(const std::function<bool(OdGePoint2d)>& isInArea) const {
  std::set<int> bounds, formerBounds;
  for (const OdGeHatchLoop& room : roomsNow_) bounds.insert(room.sources.begin(), room.sources.end());
  for (const OdGeHatchLoop& room : roomsBefore_) formerBounds.insert(room.sources.begin(), room.sources.end());
  const std::vector<Origin>& origins = readings_[0].origins;
  for (size_t i = 0; i < origins.size(); ++i) {
    if (!origins[i].isChanged || bounds.contains(int(i)) || !formerBounds.contains(origins[i].edge)) continue;
    const OdGeCurve2d& edge = now_.hatchBuilder()->edge(i);
    const OdGePoint2d middle = edge.evalPoint(middleOf(edge));
    const OdGeVector2d aside = edge.firstDeriv(middleOf(edge)).normal().perpVector() * (1e-3 * edge.length());
    if (isInArea(middle + aside) && isInArea(middle - aside)) return true;
  }
  return false;
}
