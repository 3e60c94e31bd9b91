#include "section/drawn_edges.h"

#include <map>
#include <set>
#include <unordered_map>

#include "annotation/dimension_association.h"
#include "database/entity_lists.h"
#include "entities/curve.h"
#include "entities/line.h"
#include "geometry/arc3d.h"
#include "geometry/ellipse3d.h"
#include "prompts/point_references.h"
#include "section/drawing_view.h"
#include "section/turned_in_space.h"

namespace {

using Ref = OdDbOsnapPointRef;
using Place = OdGePoint2d;
using Way = OdGeVector2d;

constexpr wchar_t recordName[] = L"DrawnEdges";
constexpr double same = 1e-5;  // the modeller only comes near to where outlines end

bool areSame(double a, double b) { return std::abs(a - b) < same; }
bool areSame(Place a, Place b) { return a.distanceTo(b) < same; }

// Places from left to right.
bool has(const std::vector<Place>& places, Place place) {
  auto at = std::ranges::lower_bound(places, place.x - same, {}, &Place::x);
  for (; at != places.end() && at->x < place.x + same; ++at)
    if (areSame(*at, place)) return true;
  return false;
}
bool hasAll(const std::vector<Place>& places, const std::vector<Place>& some, Way way) {
  return std::ranges::all_of(some, [&](Place place) { return has(places, place + way); });
}

std::optional<OdGePoint3d> centerOf(const OdGeCurve3d& curve) {
  if (const auto* arc = dynamic_cast<const OdGeCircArc3d*>(&curve)) return arc->center();
  if (const auto* arc = dynamic_cast<const OdGeEllipArc3d*>(&curve)) return arc->center();
  return std::nullopt;
}

}  // namespace

OdGePoint2d DrawnEdges::seen(const OdGePoint3d& point) const {
  const OdGeVector3d right = towardViewer.perpVector(), up = towardViewer.crossProduct(right);
  return {point.asVector().dotProduct(right), point.asVector().dotProduct(up)};
}

void DrawnEdges::addSolid(OdDbObjectId id, const BodyShape& shape) {
  const BodyParts& parts = modeller().parts(shape);
  std::vector<Place> all;
  std::vector<OdGePoint3d> inSpace = parts.vertices;
  for (const BodyParts::Edge& edge : parts.edges) {
    const auto center = centerOf(*edge.curve);
    if (center) inSpace.push_back(*center);
    const auto* arc = dynamic_cast<const OdGeCircArc3d*>(edge.curve.get());
    if (!arc || !arc->isClosed() || !arc->normal().isPerpendicularTo(towardViewer, OdGeTol(1e-9))) continue;
    const OdGeVector3d reach = arc->normal().crossProduct(towardViewer).normal() * arc->radius();  // seen from its side
    all.push_back(seen(*center + reach)), all.push_back(seen(*center - reach));
  }
  for (const OdGePoint3d& point : inSpace) all.push_back(seen(point));
  std::ranges::sort(all, {}, &Place::x);
  Solid& solid = solids.emplace_back(id);
  const auto isAlong = [&](const OdGeVector3d& axis) { return towardViewer.isParallelTo(axis, OdGeTol(1e-9)); };
  if (!isAlong(OdGeVector3d::kXAxis) && !isAlong(OdGeVector3d::kYAxis) && !isAlong(OdGeVector3d::kZAxis))
    solid.inSpace = std::move(inSpace);
  for (Place place : all)
    if (!has(solid.corners, place)) solid.corners.push_back(place);
}

void DrawnEdges::addLine(OdDbObjectId id, std::vector<size_t> owners) {
  const auto curve = open<OdDbCurve>(id);
  OdGePoint3d start, end;
  if (curve && curve->getStartPoint(start) == eOk && curve->getEndPoint(end) == eOk)
    lines.push_back({id, seen(start), seen(end), std::move(owners)});
}

// ---- In the drawing ----

DrawnEdges drawnEdgesOf(OdDbObjectId viewport) {
  DrawnEdges edges({0, 0, 1});
  for (const OdResBuf& item : recordOf(viewport, recordName)) {
    const OdGePoint3d point = item.point();
    const Place place(point.x, point.y);
    if (item.type == 13) edges.towardViewer = point.asVector();
    if (item.type == 330) edges.solids.emplace_back(idOf(item));
    if (item.type == 331) edges.lines.emplace_back(idOf(item));
    if (item.type == 10 && !edges.solids.empty()) edges.solids.back().corners.push_back(place);
    if (item.type == 14 && !edges.solids.empty()) edges.solids.back().inSpace.push_back(point);
    if (item.type == 332) edges.covered.emplace_back(idOf(item), 0);
    if (item.type == 91 && !edges.covered.empty()) edges.covered.back().point = int(item.integer());
    if (item.type == 92 && !edges.covered.empty() && size_t(item.integer()) < edges.solids.size())
      edges.covered.back().solids.push_back(size_t(item.integer()));
    if (edges.lines.empty()) continue;
    if (item.type == 11) edges.lines.back().start = place;
    if (item.type == 12) edges.lines.back().end = place;
    if (item.type == 90 && size_t(item.integer()) < edges.solids.size())
      edges.lines.back().solids.push_back(size_t(item.integer()));
  }
  return edges;
}

void keepDrawnEdges(OdDbObjectId viewport, const DrawnEdges& edges) {
  const auto point = [](int group, Place place) { return OdResBuf(group, OdGePoint3d(place.x, place.y, 0)); };
  OdResBufList data{{13, edges.towardViewer.asPoint()}};
  for (const DrawnEdges::Solid& solid : edges.solids) {
    data.push_back(idGroup(330, solid.id));
    for (Place corner : solid.corners) data.push_back(point(10, corner));
    for (const OdGePoint3d& corner : solid.inSpace) data.push_back({14, corner});
  }
  for (const DrawnEdges::Line& line : edges.lines) {
    data.push_back(idGroup(331, line.id));
    data.push_back(point(11, line.start)), data.push_back(point(12, line.end));
    for (size_t solid : line.solids) data.push_back({90, int64_t(solid)});
  }
  for (const DrawnEdges::Covered& covered : edges.covered) {
    data.push_back(idGroup(332, covered.association)), data.push_back({91, int64_t(covered.point)});
    for (size_t solid : covered.solids) data.push_back({92, int64_t(solid)});
  }
  keepRecord(viewport, recordName, std::move(data));
}

// ---- When the view was drawn again ----

namespace {

// The heights of the places in one direction, in their order.
std::vector<double> levelsOf(const std::vector<Place>& places, Way across) {
  std::vector<double> levels;
  for (Place place : places) levels.push_back(place.asVector().dotProduct(across));
  std::ranges::sort(levels);
  const auto others = std::ranges::unique(levels, [](double a, double b) { return areSame(a, b); });
  levels.erase(others.begin(), others.end());
  return levels;
}

// How something was mirrored or turned by half, as it is seen.
struct Turn {
  Way normal;  // zero: about a point
  Way way;

  Way turned(Way one) const { return normal.isZeroLength() ? -one : one - normal * (2 * one.dotProduct(normal)); }
  Place operator()(Place place) const { return Place() + turned(place.asVector()) + way; }
  Place before(Place place) const { return Place() + turned(place.asVector() - way); }
};

// What became of the solids.
class SolidsNow {
 public:
  SolidsNow(const DrawnEdges& before, const DrawnEdges& now)
      : drawn_(before), before_(before.solids), now_(now.solids) {
    heirs_.assign(before_.size(), -1);
    if (!before.towardViewer.isEqualTo(now.towardViewer, OdGeTol(1e-9))) return;
    std::map<OdDbObjectId, size_t> oldPlaces, places;
    for (size_t i = 0; i < before_.size(); ++i) oldPlaces[before_[i].id] = i;
    for (size_t i = 0; i < now_.size(); ++i) places[now_[i].id] = i;
    std::vector<size_t> takers;  // new ones, and those that have grown where they are
    for (size_t i = 0; i < now_.size(); ++i) {
      const auto old = oldPlaces.find(now_[i].id);
      const bool isNew = old == oldPlaces.end();
      const std::vector<Place>& corners = isNew ? now_[i].corners : before_[old->second].corners;
      if (isNew || (corners.size() < now_[i].corners.size() && hasAll(now_[i].corners, corners, {})))
        takers.push_back(i);
    }
    for (size_t i = 0; i < before_.size(); ++i) {
      const auto at = before_[i].id ? places.find(before_[i].id) : places.end();
      if (at != places.end()) {
        heirs_[i] = int(at->second);
      } else if (!before_[i].corners.empty()) {  // united with another one, or cut and pasted
        const auto taker = std::ranges::find_if(
            takers, [&](size_t other) { return hasAll(now_[other].corners, before_[i].corners, {}); });
        if (taker != takers.end()) heirs_[i] = int(*taker);
      }
    }
    findUnited();
    findTurnedInSpace(findTurned());
  }

  // -1: it is gone.
  int heirOf(size_t solid) const { return heirs_[solid]; }
  bool hadCorner(size_t solid, Place place) const { return has(before_[solid].corners, place); }
  bool hasCorner(size_t solid, Place place) const { return has(now_[size_t(heirs_[solid])].corners, place); }

  // It still lies there, whatever was made of it between its outer sides.
  bool hasStayed(size_t solid) const {
    if (heirs_[solid] < 0 || turns_[solid] || isUnclear_[solid]) return false;
    const std::vector<Place>&old = before_[solid].corners, &now = now_[size_t(heirs_[solid])].corners;
    return isWithin(old, now) && isWithin(now, old);
  }

  const std::optional<Turn>& turnOf(size_t solid) const { return turns_[solid]; }
  // It was mirrored with others, or else these have changed places.
  bool isUnclear(size_t solid) const { return isUnclear_[solid]; }

  // A corner of one of those that were turned so that they are seen from another side.
  std::optional<Place> turnedInSpace(size_t solid, Place corner) const {
    std::optional<Place> found;
    for (const OdGePoint3d& point : before_[solid].inSpace) {
      if (!isTurnedInSpace_[solid] || !areSame(drawn_.seen(point), corner)) continue;
      const Place now = drawn_.seen(inSpace_ * point);
      if (found && !areSame(*found, now)) return std::nullopt;
      found = now;
    }
    return found;
  }

  // How it was moved as a whole, whatever it was united with.
  std::optional<Way> wayOf(size_t solid) const {
    if (isUnited_[solid]) return Way();
    if (turns_[solid] || isUnclear_[solid]) return std::nullopt;
    const std::vector<Place>&old = before_[solid].corners, &now = now_[size_t(heirs_[solid])].corners;
    if (old.empty() || now.size() < old.size()) return std::nullopt;
    if (hasAll(now, old, {})) return Way();
    const auto [least, most] = extentOf(old);
    const auto [leastNow, mostNow] = extentOf(now);
    std::optional<Way> found;
    for (const double x : {leastNow.x - least.x, mostNow.x - most.x}) {
      for (const double y : {leastNow.y - least.y, mostNow.y - most.y}) {
        if (!hasAll(now, old, {x, y}) || (found && found->isEqualTo({x, y}, OdGeTol(same)))) continue;
        if (found) return std::nullopt;
        found = Way(x, y);
      }
    }
    return found;
  }

  // Where the faces seen from their side have gone that lay at this height.
  std::optional<double> levelNow(size_t solid, Way across, double level) const {
    if (isUnclear(solid)) return std::nullopt;
    if (const auto& turn = turnOf(solid)) {
      const Way now = turn->turned(across);
      if (std::abs(now.crossProduct(across)) > 1e-6) return std::nullopt;
      return now.dotProduct(across) * level + turn->way.dotProduct(across);
    }
    if (const auto way = wayOf(solid)) return level + way->dotProduct(across);
    if (wasTurned(solid) || tookInOthers(solid)) return std::nullopt;
    const std::vector<double> old = levelsOf(before_[solid].corners, across),
                              now = levelsOf(now_[size_t(heirs_[solid])].corners, across);
    const auto at = std::ranges::find_if(old, [&](double one) { return areSame(one, level); });
    if (at == old.end() || now.empty()) return std::nullopt;
    const double first = now.front() - old.front(), last = now.back() - old.back();
    const bool isFirst = at == old.begin(), isLast = at + 1 == old.end();
    if (old.size() == now.size()) {  // in their order, if each went with one of the outer ones or all others together
      std::optional<double> others;
      bool areTogether = true;
      for (size_t i = 0; i < old.size(); ++i) {
        const double way = now[i] - old[i];
        if (areSame(way, first) || areSame(way, last)) continue;
        areTogether &= !others || areSame(way, *others);
        others = way;
      }
      if (areTogether) return now[size_t(at - old.begin())];
      return (isFirst && areSame(first, 0)) || (isLast && areSame(last, 0)) ? std::optional(level) : std::nullopt;
    }
    const auto isThere = [&](double one) {
      return std::ranges::any_of(now, [&](double other) { return areSame(one, other); });
    };
    if (isFirst || isLast) {
      const double way = isFirst ? first : last;
      return areSame(way, 0) || !isThere(level) ? std::optional(level + way) : std::nullopt;
    }
    const bool wentWithFirst = isThere(level + first), wentWithLast = isThere(level + last);
    if (wentWithFirst && wentWithLast && !areSame(first, last)) return std::nullopt;
    if (!wentWithFirst && !wentWithLast) return std::nullopt;
    return level + (wentWithFirst ? first : last);
  }

 private:
  static std::pair<Place, Place> extentOf(const std::vector<Place>& places) {
    const auto [left, right] = std::ranges::minmax(places, {}, &Place::x);
    const auto [bottom, top] = std::ranges::minmax(places, {}, &Place::y);
    return {{left.x, bottom.y}, {right.x, top.y}};
  }
  static bool isWithin(const std::vector<Place>& places, const std::vector<Place>& others) {
    if (places.empty() || others.empty()) return false;
    const auto [from, to] = extentOf(places);
    const auto [otherFrom, otherTo] = extentOf(others);
    return from.x > otherFrom.x - same && from.y > otherFrom.y - same && to.x < otherTo.x + same &&
           to.y < otherTo.y + same;
  }
  static Place middleOf(const std::vector<Place>& places) {
    Way sum;
    for (Place place : places) sum += place.asVector();
    return Place() + sum / double(places.size());
  }

  // Boards that became one and were moved as well: it is as large as all that are gone together with this one.
  bool tookInOthers(size_t solid) const {
    const std::vector<Place>&old = before_[solid].corners, &corners = now_[size_t(heirs_[solid])].corners;
    if (goneCorners_.empty() || old.empty() || corners.empty()) return false;
    std::vector<Place> all = old;
    std::ranges::copy(goneCorners_, std::back_inserter(all));
    const auto size = [](const std::vector<Place>& places) {
      const auto [from, to] = extentOf(places);
      return Place() + (to - from);
    };
    return areSame(size(corners), size(all)) && !areSame(size(corners), size(old));
  }

  // Boards that became one where they were: it reaches as far as they did, and has only corners that were there, though
  // not all of them.
  void findUnited() {
    isUnited_.resize(before_.size());
    std::vector<size_t> gone;
    for (size_t i = 0; i < before_.size(); ++i)
      if (heirs_[i] < 0) gone.push_back(i);
    for (size_t i = 0; i < before_.size() && !gone.empty(); ++i) {
      if (heirs_[i] < 0) continue;
      const std::vector<Place>& corners = now_[size_t(heirs_[i])].corners;
      if (!isWithin(before_[i].corners, corners)) continue;
      std::set<size_t> others;
      bool hasOwn = false, areKnown = true;
      for (Place corner : corners) {
        std::vector<size_t> owners;
        std::ranges::copy_if(gone, std::back_inserter(owners), [&](size_t one) {
          return hadCorner(one, corner) && isWithin(before_[one].corners, corners);
        });
        const bool isOwn = hadCorner(i, corner);
        hasOwn |= isOwn && owners.empty();
        areKnown &= isOwn || !owners.empty();
        if (!isOwn) others.insert(owners.begin(), owners.end());
      }
      if (!hasOwn || !areKnown || others.empty()) continue;
      isUnited_[i] = true;
      for (size_t other : others) heirs_[other] = heirs_[i], isUnited_[other] = true;
      std::erase_if(gone, [&](size_t other) { return others.contains(other); });
    }
    for (size_t one : gone) std::ranges::copy(before_[one].corners, std::back_inserter(goneCorners_));
    if (goneCorners_.empty()) return;
    const auto [from, to] = extentOf(goneCorners_);
    goneCorners_ = {from, to};
  }

  // A board looks the same when it is mirrored: only all of them together tell that they were. How many these are.
  size_t findTurned() {
    turns_.resize(before_.size()), isUnclear_.resize(before_.size());
    struct Pair {
      size_t solid;
      const std::vector<Place>&old, &now;
      Place middle;
      Way way;
      bool isMoved, isWhole;  // to another place; as it was
    };
    std::vector<Pair> pairs;
    std::vector<size_t> moved;
    for (size_t i = 0; i < before_.size(); ++i) {
      if (heirs_[i] < 0 || before_[i].corners.empty() || isUnited_[i]) continue;
      const std::vector<Place>&old = before_[i].corners, &now = now_[size_t(heirs_[i])].corners;
      const Place middle = middleOf(old);
      const Way way = middleOf(now) - middle;
      const bool isMoved = !hasAll(now, old, {});
      if (isMoved) moved.push_back(pairs.size());
      pairs.push_back({i, old, now, middle, way, isMoved, old.size() == now.size() && hasAll(now, old, way)});
    }
    const auto fits = [](const Pair& pair, const Turn& turn) {
      return pair.old.size() == pair.now.size() &&
             std::ranges::all_of(pair.old, [&](Place place) { return has(pair.now, turn(place)); });
    };
    const auto through = [](const Pair& pair, Way normal) {
      Turn turn{normal, {}};
      turn.way = pair.middle + pair.way - turn(pair.middle);
      return turn;
    };
    std::vector<Way> normals{{1, 0}, {0, 1}, {}};
    for (size_t i : moved) {
      const Way apart = pairs[i].way - pairs[moved[0]].way;
      if (apart.length() < same) continue;
      normals.insert(normals.begin(), apart.normal());
      break;
    }
    std::vector<const Pair*> most;
    Turn common;
    constexpr size_t enough = 16;
    for (size_t i = 0; i < std::min(moved.size(), enough); ++i) {
      for (const Way normal : normals) {
        const Pair& first = pairs[moved[i]];
        const Turn turn = through(first, normal);
        if (!fits(first, turn)) continue;
        if (!first.isWhole && !turns_[first.solid]) turns_[first.solid] = turn;
        std::vector<const Pair*> all;
        for (const Pair& pair : pairs)
          if (fits(pair, turn)) all.push_back(&pair);
        const bool isTold = std::ranges::any_of(all, [&](const Pair* pair) {
          return pair->isMoved && (!pair->isWhole || !pair->way.isEqualTo(first.way, OdGeTol(same)));
        });
        if (isTold && all.size() > most.size()) most = all, common = turn;
      }
    }
    const bool areAll = most.size() == pairs.size(), areMany = areAll || most.size() > 2;
    const bool isSure = std::ranges::any_of(most, [](const Pair* pair) { return !pair->isWhole; });
    const bool isOne = std::ranges::count(most, true, &Pair::isMoved) == 1;
    for (const Pair* pair : most) {
      if (areAll ? isSure || most.size() > 2 : isSure && pair->isMoved)
        turns_[pair->solid] = common;
      else if (areMany && !isOne)
        isUnclear_[pair->solid] = true;
    }
    return most.size();
  }

  void findTurnedInSpace(size_t flatOnes) {
    isTurnedInSpace_.resize(before_.size());
    std::vector<CornersInSpace> corners;
    std::vector<size_t> places;
    for (size_t i = 0; i < before_.size(); ++i) {
      if (heirs_[i] < 0 || before_[i].inSpace.empty() || isUnited_[i]) continue;
      corners.push_back({before_[i].inSpace, now_[size_t(heirs_[i])].inSpace}), places.push_back(i);
    }
    const auto turn = findTurnInSpace(corners, drawn_.towardViewer);
    if (!turn || turn->solids.size() < flatOnes) return;
    inSpace_ = turn->matrix;
    for (size_t i : turn->solids)
      turns_[places[i]] = {}, isUnclear_[places[i]] = true, isTurnedInSpace_[places[i]] = turn->isSure;
  }

  // By a quarter: which of its sides is which by now can't be seen.
  bool wasTurned(size_t solid) const {
    const std::vector<Place>&old = before_[solid].corners, &now = now_[size_t(heirs_[solid])].corners;
    if (old.empty() || old.size() != now.size()) return false;
    const auto [from, to] = extentOf(old);
    const auto [fromNow, toNow] = extentOf(now);
    const Way size = to - from, sizeNow = toNow - fromNow;
    return !areSame(size.x, size.y) && areSame(size.x, sizeNow.y) && areSame(size.y, sizeNow.x);
  }

  const DrawnEdges& drawn_;
  const std::vector<DrawnEdges::Solid>&before_, &now_;
  std::vector<int> heirs_;
  std::vector<std::optional<Turn>> turns_;
  std::vector<bool> isUnclear_, isUnited_;
  std::vector<bool> isTurnedInSpace_;
  OdGeMatrix3d inSpace_;
  std::vector<Place> goneCorners_;  // two: of the box around all that are gone
};

struct Edge {
  const DrawnEdges::Line* line;
  bool isThere = false, isStraight = false;
  Place start, end;  // as they are in the drawing: a hand may have moved the line
  std::optional<Place> center;
  double radius = 0, depth = 0;

  Edge(const DrawnEdges& edges, const DrawnEdges::Line& drawn) : line(&drawn) {
    const auto curve = open<OdDbCurve>(drawn.id, OdDb::kForRead, kOpenErased);
    OdGePoint3d first, last;
    if (!curve || curve->getStartPoint(first) != eOk || curve->getEndPoint(last) != eOk) return;
    isThere = true, start = edges.seen(first), end = edges.seen(last);
    depth = first.asVector().dotProduct(edges.towardViewer);
    isStraight = curve->isA() == OdDbLine::desc();
    const auto shape = isStraight ? nullptr : curve->getGeCurve();
    if (const auto middle = shape ? centerOf(*shape) : std::nullopt) center = edges.seen(*middle);
    if (const auto* arc = dynamic_cast<const OdGeCircArc3d*>(shape.get())) radius = arc->radius();
  }
  // As it was drawn.
  Way along() const { return (line->end - line->start).normal(); }
  Way across() const { return along().perpVector(); }
  bool isTurned() const { return (end - start).dotProduct(line->end - line->start) < 0; }
  bool goesLike(const Edge& other) const {
    return isStraight && other.isStraight && std::abs(along().crossProduct(other.along())) < 1e-6;
  }
  bool endsAt(Place place) const { return areSame(line->start, place) || areSame(line->end, place); }
  // Straight ones.
  bool runsThrough(Place place) const {
    const double at = (place - line->start).dotProduct(along());
    return at > -same && at < line->start.distanceTo(line->end) + same &&
           std::abs((place - line->start).dotProduct(across())) < same;
  }
};

std::vector<Edge> edgesOf(const DrawnEdges& drawn) {
  std::vector<Edge> edges;
  for (const DrawnEdges::Line& line : drawn.lines) edges.emplace_back(drawn, line);
  return edges;
}

std::optional<Place> crossing(Way across, double level, Way otherAcross, double otherLevel) {
  const double turn = across.crossProduct(otherAcross);
  if (std::abs(turn) < 1e-6) return std::nullopt;
  return Place((level * otherAcross.y - otherLevel * across.y) / turn,
               (across.x * otherLevel - otherAcross.x * level) / turn);
}

// The lines that were there and those that are there now.
class SameEdges {
 public:
  SameEdges(const DrawnEdges& before, const DrawnEdges& now)
      : now_(now),
        solids_(before, now),
        oldEdges_(edgesOf(before)),
        edges_(edgesOf(now)),
        ofSolids_(now.solids.size()) {
    for (const Edge& edge : oldEdges_) known_[edge.line->id] = &edge;
    for (const Edge& edge : edges_)
      for (size_t solid : edge.line->solids) ofSolids_[solid].push_back(&edge);
    for (const Edge& edge : oldEdges_)
      if (edge.isThere && edge.isTurned()) hasTurnedLines_.insert(edge.line->solids.begin(), edge.line->solids.end());
  }

  bool concerns(const Ref& reference) const { return oldOf(reference.getIdPath()) || oldOf(reference.getIntIdPath()); }
  // False: where the point is now can't be told. `covered`: the solids that it measures behind those of its line,
  // before and after.
  bool lead(Ref& reference, std::vector<size_t>& covered) const {
    const Edge* old = oldOf(reference.getIdPath());
    if (!old || reference.isCrossing()) return covered.clear(), lead(reference, old);
    DrawnEdges::Line line = *old->line;
    Edge measured = *old;
    measured.line = &line;
    if (!covered.empty()) line.solids = std::exchange(covered, {});
    if (!lead(reference, &measured)) return false;
    const auto now = std::ranges::find(edges_, reference.getIdPath().objectIds.last(),
                                       [](const Edge& edge) { return edge.line->id; });
    for (size_t solid : line.solids) covered.push_back(size_t(solids_.heirOf(solid)));
    const auto isOwner = [&](size_t solid) { return now != edges_.end() && contains(now->line->solids, solid); };
    if (std::ranges::all_of(covered, isOwner)) covered.clear();
    return true;
  }

 private:
  static bool contains(const std::vector<size_t>& solids, size_t one) {
    return std::ranges::find(solids, one) != solids.end();
  }
  bool lead(Ref& reference, const Edge* old) const {
    if (reference.isCrossing()) return leadCrossing(reference, old, oldOf(reference.getIntIdPath()));
    if (!old || !old->isThere) return false;
    const Ref::OsnapType type = reference.osnapType();
    if (type == Ref::kStart || type == Ref::kEnd) return leadEnd(reference, *old);
    if (old->center && type != Ref::kMid) return leadRound(reference, *old);
    return leadBetween(reference, *old);
  }

  const Edge* oldOf(const OdDbFullSubentPath& path) const {
    const auto at = path.objectIds.isEmpty() ? known_.end() : known_.find(path.objectIds.last());
    return at == known_.end() ? nullptr : at->second;
  }

  // All solids that an edge belongs to say the same.
  template <class Find>
  auto agreed(const Edge& edge, const Find& find) const {
    decltype(find(size_t())) found;
    for (size_t solid : edge.line->solids) {
      const auto one = solids_.heirOf(solid) >= 0 ? find(solid) : std::nullopt;
      if (!one || (found && !areSame(*found, *one))) return decltype(found)();
      found = one;
    }
    return found;
  }
  std::optional<double> levelNow(const Edge& edge, Way across, Place on) const {
    const double level = on.asVector().dotProduct(across);
    return agreed(edge, [&](size_t solid) { return solids_.levelNow(solid, across, level); });
  }

  // Who mirrors the whole model takes the drawn lines along.
  const Turn* turnTogether(const Edge& edge) const {
    for (size_t solid : edge.line->solids) {
      const auto& turn = solids_.turnOf(solid);
      if (!turn || (areSame(edge.start, edge.line->start) && areSame(edge.end, edge.line->end))) continue;
      const bool isTogether = areSame(edge.start, edge.end) && edge.center
                                  ? areSame(turn->before(*edge.center).distanceTo(edge.line->start), edge.radius)
                                  : areSame((*turn)(edge.line->start), edge.start);
      if (isTogether) return &*turn;
    }
    return nullptr;
  }
  // A board may look the same when it is moved, mirrored or turned: lines that went along tell.
  bool isMirroredTo(const Edge& edge, Place corner) const {
    const bool hasStayed = areSame(edge.start, edge.line->start) && areSame(edge.end, edge.line->end);
    return !hasStayed && !edge.line->solids.empty() && std::ranges::all_of(edge.line->solids, [&](size_t solid) {
      return solids_.heirOf(solid) >= 0 && hasTurnedLines_.contains(solid) && solids_.hasCorner(solid, corner);
    });
  }
  bool isReversed(const Edge& edge) const { return edge.isTurned() && !turnTogether(edge); }

  // Where a corner, a centre or the end of a piece has gone.
  std::optional<Place> placeNow(const Edge& edge, Place place) const {
    return agreed(edge, [&](size_t solid) -> std::optional<Place> {
      if (solids_.isUnclear(solid)) return solids_.turnedInSpace(solid, place);
      const auto& turn = solids_.turnOf(solid);
      if (turn && edge.isStraight && std::abs(turn->turned(edge.along()).crossProduct(edge.along())) > 1e-6)
        return std::nullopt;
      if (turn && solids_.hadCorner(solid, place)) return (*turn)(place);
      if (!solids_.hadCorner(solid, place)) return cutNow(edge, solid, place);
      if (const auto way = solids_.wayOf(solid)) return place + *way;
      for (const Way along : {edge.isStraight ? edge.along() : Way(1, 0), Way(1, 0)}) {
        const Way across = along.perpVector();
        const auto x = solids_.levelNow(solid, along, place.asVector().dotProduct(along)),
                   y = solids_.levelNow(solid, across, place.asVector().dotProduct(across));
        const Place now = x && y ? Place() + along * *x + across * *y : Place();
        if (x && y && solids_.hasCorner(solid, now)) return now;
      }
      return std::nullopt;
    });
  }

  // Where an edge goes on behind something, that decides where it ends.
  std::optional<Place> cutNow(const Edge& edge, size_t solid, Place place) const {
    const auto way = solids_.wayOf(solid);
    const auto level = edge.isStraight
                           ? solids_.levelNow(solid, edge.across(), place.asVector().dotProduct(edge.across()))
                           : std::nullopt;
    std::optional<Place> found;
    for (const Edge& other : oldEdges_) {
      if (!other.isThere || other.line->id == edge.line->id || other.goesLike(edge)) continue;
      if (other.isStraight ? !other.runsThrough(place) : !other.endsAt(place)) continue;
      std::optional<Place> one;
      if (edge.isStraight && other.isStraight) {
        const auto cut = levelNow(other, other.across(), place);
        if (level && cut) one = crossing(edge.across(), *level, other.across(), *cut);
      } else if (way) {
        one = agreed(other, [&](size_t cutter) -> std::optional<Place> {
          const auto its = solids_.wayOf(cutter);
          return its && its->isEqualTo(*way, OdGeTol(same)) ? std::optional(place + *way) : std::nullopt;
        });
      }
      if (!one || (found && !areSame(*found, *one))) return std::nullopt;
      found = one;
    }
    return found || !way ? found : place + *way;
  }

  // Of the lines on the same solids the one that suits best.
  template <class Rate>
  const Edge* best(const Edge& old, const Rate& rate) const {
    const Edge* found = nullptr;
    double most = 0;
    for (size_t solid : old.line->solids) {
      if (solids_.heirOf(solid) < 0) continue;
      for (const Edge* edge : ofSolids_[size_t(solids_.heirOf(solid))])
        if (const double rating = rate(*edge); rating > most) found = edge, most = rating;
    }
    return found;
  }

  // Also those of nearer solids, which cover the corners of these.
  template <class Rate>
  const Edge* bestOfAll(const Edge& old, std::initializer_list<Place> corners, const Rate& rate) const {
    if (const Edge* own = best(old, rate)) return own;
    for (size_t solid : old.line->solids) {
      const auto isThere = [&](Place corner) { return solids_.hasCorner(solid, corner); };
      if (solids_.heirOf(solid) < 0 || !std::ranges::all_of(corners, isThere)) return nullptr;
    }
    const auto found = std::ranges::max_element(edges_, {}, rate);
    return found != edges_.end() && rate(*found) ? &*found : nullptr;
  }

  void attach(Ref& reference, const Edge& old, const Edge& now, Place place) const {
    const OdGeVector3d right = now_.towardViewer.perpVector(), up = now_.towardViewer.crossProduct(right);
    DimAssocPointRef there;
    there.osnapType = reference.osnapType();
    referTo(*open<OdDbCurve>(now.line->id),
            OdGePoint3d() + right * place.x + up * place.y + now_.towardViewer * now.depth, there);
    reference.setOsnapType(there.osnapType), reference.setNearPointParam(there.nearPointParam);
    reference.setIdPath(exchanged(reference.getIdPath(), old, now));
  }
  static OdDbFullSubentPath exchanged(OdDbFullSubentPath path, const Edge& old, const Edge& now) {
    std::ranges::replace(path.objectIds, old.line->id, now.line->id);
    return path;
  }

  bool leadEnd(Ref& reference, const Edge& old) const {
    const bool isStart = reference.osnapType() == Ref::kStart;
    const Place before = isStart != isReversed(old) ? old.line->start : old.line->end;
    const Place there = isStart ? old.start : old.end;
    const auto place = isMirroredTo(old, there) ? std::optional(there) : placeNow(old, before);
    if (!place) return false;
    // Who trimmed the line means the end that he made. A stretched one took its neighbours along.
    const bool isAltered = !areSame(old.start.distanceTo(old.end), old.line->start.distanceTo(old.line->end));
    const auto isNeighbour = [&](const Edge& edge) {
      return edge.line->id != old.line->id && edge.isThere && (areSame(edge.start, there) || areSame(edge.end, there));
    };
    const bool isExplained = !isAltered || areSame(there, before) || areSame(there, *place);
    if (!isExplained && std::ranges::none_of(oldEdges_, isNeighbour)) return false;
    const bool isCorner = std::ranges::any_of(old.line->solids, [&](size_t i) { return solids_.hadCorner(i, before); });
    const Edge* now = bestOfAll(old, {*place}, [&](const Edge& edge) {
      if (!edge.endsAt(*place)) return 0;
      return edge.goesLike(old) || (!old.isStraight && !edge.isStraight) ? 2 : int(isCorner);
    });
    if (now) attach(reference, old, *now, *place);
    return now;
  }

  bool leadRound(Ref& reference, const Edge& old) const {
    // The centre went along with the line.
    const Turn* turn = turnTogether(old);
    const Place before = turn ? turn->before(*old.center) : *old.center + (old.line->start - old.start);
    const auto place = placeNow(old, before);
    // Others beside it may have gone various ways.
    const auto hasStayed = [&](size_t solid) { return solids_.hasStayed(solid); };
    if (!place && !std::ranges::all_of(old.line->solids, hasStayed)) return false;
    const auto isAround = [&](const Edge& edge) {
      return edge.center && areSame(*edge.center, place.value_or(before));
    };
    const Edge* now = bestOfAll(old, {place.value_or(before)},
                                [&](const Edge& edge) { return isAround(edge) && areSame(edge.radius, old.radius); });
    if (!now && !place) return false;
    if (!now) {  // it may have become wider
      now = best(old, isAround);
      const auto isOther = [&](const Edge& edge) { return isAround(edge) && !areSame(edge.radius, now->radius); };
      if (!now || best(old, isOther)) return false;
    }
    reference.setIdPath(exchanged(reference.getIdPath(), old, *now));
    return true;
  }

  // The middle, or any point between the ends.
  bool leadBetween(Ref& reference, const Edge& old) const {
    const bool isMiddle = reference.osnapType() == Ref::kMid;
    const double param = std::clamp(reference.nearPointParam(), 0.0, 1.0), at = isReversed(old) ? 1 - param : param;
    const auto pointOf = [&](Place from, Place to) { return from + (to - from) * (isMiddle ? 0.5 : at); };
    const auto start = placeNow(old, old.line->start), end = placeNow(old, old.line->end);
    const Edge* now =
        start && end ? bestOfAll(old, {*start, *end},
                                 [&](const Edge& edge) {
                                   return edge.isStraight == old.isStraight && edge.endsAt(*start) && edge.endsAt(*end);
                                 })
                     : nullptr;
    if (now && old.isStraight) return attach(reference, old, *now, pointOf(*start, *end)), true;
    if (now && isMiddle) return reference.setIdPath(exchanged(reference.getIdPath(), old, *now)), true;
    if (isMiddle || !old.isStraight) return false;
    // The edge goes on behind something, or no more: what counts is where it lies.
    const Place before = pointOf(old.line->start, old.line->end);
    const auto level = levelNow(old, old.across(), before);
    if (!level) return false;
    const Place place = before + old.across() * (*level - before.asVector().dotProduct(old.across()));
    now = best(old, [&](const Edge& edge) { return edge.goesLike(old) && edge.runsThrough(place); });
    if (now) attach(reference, old, *now, place);
    return now;
  }

  bool leadCrossing(Ref& reference, const Edge* one, const Edge* other) const {
    if (!one || !other || !one->isStraight || !other->isStraight) return false;
    const auto before = crossing(one->across(), one->line->start.asVector().dotProduct(one->across()), other->across(),
                                 other->line->start.asVector().dotProduct(other->across()));
    if (!before) return false;
    const auto level = levelNow(*one, one->across(), *before), otherLevel = levelNow(*other, other->across(), *before);
    const auto place =
        level && otherLevel ? crossing(one->across(), *level, other->across(), *otherLevel) : std::nullopt;
    if (!place) return false;
    const auto through = [&](const Edge& old) {
      return best(old, [&](const Edge& edge) { return edge.goesLike(old) && edge.runsThrough(*place); });
    };
    const Edge *now = through(*one), *otherNow = through(*other);
    if (!now || !otherNow) return false;
    reference.setIdPath(exchanged(reference.getIdPath(), *one, *now));
    reference.setIntIdPath(exchanged(reference.getIntIdPath(), *other, *otherNow));
    return true;
  }

  const DrawnEdges& now_;
  SolidsNow solids_;
  std::vector<Edge> oldEdges_, edges_;
  std::unordered_map<OdDbObjectId, const Edge*> known_;
  std::vector<std::vector<const Edge*>> ofSolids_;
  std::set<size_t> hasTurnedLines_;
};

}  // namespace

OdDbObjectIdArray leadDimensionsOn(const DrawnEdges& before, DrawnEdges& now) {
  std::set<OdDbObjectId> associations;
  for (const DrawnEdges::Line& line : before.lines)
    if (const auto entity = open<OdDbEntity>(line.id, OdDb::kForRead, kOpenErased))
      for (OdDbObjectId id : OdDbDimAssoc::followersOf(*entity)) associations.insert(id);
  OdDbObjectIdArray lost;
  if (associations.empty()) return lost;
  const SameEdges edges(before, now);
  for (OdDbObjectId id : associations) {
    const auto association = open<OdDbDimAssoc>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!association) continue;  // its dimension was erased
    OdDbObjectIdArray old, current;
    association->getDimAssocGeomIds(old);
    std::map<int, Ref> led;
    std::vector<DrawnEdges::Covered> covered;
    bool isLost = false;
    for (int i = 0; i < 4; ++i) {
      const Ref* reference = association->pointRef(i);
      if (!reference || !edges.concerns(*reference)) continue;
      const auto known = std::ranges::find_if(
          before.covered, [&](const DrawnEdges::Covered& one) { return one.association == id && one.point == i; });
      covered.push_back({id, i, known == before.covered.end() ? std::vector<size_t>() : known->solids});
      isLost |= !edges.lead(led.emplace(i, *reference).first->second, covered.back().solids);
    }
    if (isLost) {
      lost.append(id);
      continue;
    }
    for (DrawnEdges::Covered& one : covered)
      if (!one.solids.empty()) now.covered.push_back(std::move(one));
    for (const auto& [index, reference] : led) association->setPointRef(index, &reference);
    association->getDimAssocGeomIds(current);
    const auto openLine = [](OdDbObjectId line) {
      return open<OdDbEntity>(line, OdDb::kForWrite, kOpenOnLockedLayer | kOpenErased);
    };
    for (OdDbObjectId line : old)
      if (!current.contains(line)) openLine(line)->removePersistentReactor(id);
    for (OdDbObjectId line : current)
      if (!old.contains(line)) openLine(line)->addPersistentReactor(id);
    association->followGeometry();
  }
  return lost;
}
