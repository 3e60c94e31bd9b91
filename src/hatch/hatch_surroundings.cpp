#include "hatch/hatch_surroundings.h"

#include <functional>
#include <map>
#include <set>

#include "annotation/hatch.h"
#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "blocks/minsert_block.h"
#include "blocks/seen_layers.h"
#include "boundary/loop_finder.h"
#include "boundary/loop_geometry.h"
#include "database/follow_up.h"
#include "entities/curve.h"
#include "geometry/edge_tree.h"
#include "geometry/same_place.h"

namespace {

// The builder names each object by an id, but a block may show one several times: these only count.
OdDbObjectId tagOf(size_t number) { return OdDbObjectId(reinterpret_cast<OdDbStub*>(number + 1)); }
size_t numberOf(OdDbObjectId tag) { return reinterpret_cast<size_t>(tag.stub()) - 1; }

// Works for drawings without a window, too.
class Builder final : public CKvBoundLoopBuilder {
 public:
  Builder(bool isPlanar, const OdGeVector3d& normal, double gap = 0) : CKvBoundLoopBuilder(false, isPlanar), gap_(gap) {
    prepare(normal);
  }
  void createHatchBuilder() override {
    constexpr double precise = 1e-5;
    setHatchBuilder(gap_, precise);
  }

 private:
  double gap_;
};

struct Edge {
  OdGeCurve2dPtr curve;
  size_t part;
};
std::vector<Edge> edgesOf(const OdArray<OdGeHatchLoop>& loops) {
  std::vector<Edge> edges;
  for (const OdGeHatchLoop& loop : loops)
    for (size_t i = 0; i < loop.edges.size(); ++i) edges.push_back({loop.edges[i]->copy(), numberOf(loop.tags[i])});
  return edges;
}

double reachAt(OdGePoint2d p) { return 2 * slackAt(OdGePoint3d(p)); }
// There may be many thousands.
class EdgesByPlace {
 public:
  explicit EdgesByPlace(std::vector<Edge> edges) : edges_(std::move(edges)) {
    std::vector<EdgeTree::Entry> entries;
    for (const Edge& edge : edges_) entries.push_back({edge.curve->orthoBoundBlock(), int(entries.size())});
    tree_ = EdgeTree(std::move(entries));
  }
  bool isEmpty() const { return edges_.empty(); }
  template <class Visit>
  void visitAt(OdGePoint2d p, const Visit& visit) const {
    const double reach = reachAt(p);
    const OdGeVector2d around(reach, reach);
    tree_.visit(OdGeBoundBlock2d(p - around, p + around), [&](int i) {
      if (edges_[size_t(i)].curve->distanceTo(p) <= reach) visit(edges_[size_t(i)]);
    });
  }
  bool isNear(OdGePoint2d p, double distance) const {
    const auto distanceOf = [&](int i) { return edges_[size_t(i)].curve->distanceTo(p); };
    return tree_.nearest(p, 1, distanceOf, distance) >= 0;
  }

 private:
  std::vector<Edge> edges_;
  EdgeTree tree_;
};

constexpr double looked[] = {0.5, 0.03, 0.27, 0.76, 0.97};  // along each edge
OdGePoint2d pointAlong(const OdGeCurve2d& edge, double share) {
  const OdGeInterval range = edge.getInterval();
  return edge.evalPoint(range.lowerBound() + share * (range.upperBound() - range.lowerBound()));
}

bool isSameOutline(const HatchLoopInfo::Curves& a, const HatchLoopInfo::Curves& b) {
  const auto liesOn = [](const HatchLoopInfo::Curves& one, const HatchLoopInfo::Curves& other) {
    std::vector<Edge> edges;
    for (const auto& curve : other) edges.push_back({curve->copy(), 0});
    const EdgesByPlace byPlace(std::move(edges));
    return std::ranges::all_of(one, [&](const auto& curve) {
      return std::ranges::all_of(looked, [&](double share) {
        bool isFound = false;
        byPlace.visitAt(pointAlong(*curve, share), [&](const Edge&) { isFound = true; });
        return isFound;
      });
    });
  };
  return liesOn(a, b) && liesOn(b, a);
}

OdGeBoundBlock2d boxAround(const OdDbHatch& hatch) {
  OdGeBoundBlock2d box;
  for (int i = 0; i < hatch.numLoops(); ++i)
    box.addExt(curvesBoundBlock(loopEdgeCurves(*hatchLoopToInfo(hatch, i), hatch.normal())));
  return box;
}

}  // namespace

OdGeHatchLoop inOrder(HatchLoopInfo::Curves curves) {
  OdGeHatchLoop loop;
  loop.edges = std::move(curves);
  loop.tags.resize(loop.edges.size());
  loop.putInOrder(1e-6);
  return loop;
}

void visitPart(OdDbObjectId id, PartsAt when, const std::function<void(const OdDbEntity&)>& visit) {
  const auto now = open<OdDbEntity>(id);
  const auto* before = castTo<OdDbEntity>(when == PartsAt::kBeforeCommand ? objectBeforeCommand(id) : nullptr);
  if (const OdDbEntity* entity = before ? before : now.get()) visit(*entity);
}

std::optional<OdGePoint2d> pointWithin(const OdGeHatchLoop& loop) {
  for (const auto& edge : loop.edges) {
    const OdGePoint2d middle = pointAlong(*edge, 0.5);
    const OdGeVector2d along =
        edge->firstDeriv((edge->getInterval().lowerBound() + edge->getInterval().upperBound()) / 2);
    if (along.length() == 0) continue;
    constexpr double near = 1e-3;
    const OdGePoint2d point = middle + OdGeVector2d(-along.y, along.x) * (near * edge->length() / along.length());
    if (OdGeHatchBuilder::pointOnFace(point, loop.edges) == OdGeLocation::inside) return point;
  }
  return {};
}

struct HatchSurroundings::Found {
  Found(const OdDbHatch& hatch, PartsAt when, double margin, const OdGeBoundBlock2d& box)
      : normal_(hatch.normal()), level_(true, normal_), flat_(false, normal_), seen_(true, normal_) {
    const double reach = margin * box.minPoint.distanceTo(box.maxPoint) + reachAt(box.maxPoint);
    const OdGePoint2d low = box.minPoint - OdGeVector2d(reach, reach), high = box.maxPoint + OdGeVector2d(reach, reach);
    window_.toView = OdGeMatrix3d::worldToPlane(normal_);
    window_.polygon = {low, {high.x, low.y}, high, {low.x, high.y}};
    OdDbObjectIdArray boundaries;
    hatch.getAssocObjIds(boundaries);
    for (OdDbObjectId id : boundaries) visitPart(id, when, [&](const OdDbEntity& entity) { add(entity, {id}, {}); });
    flat_.evaluateHatch();
    edges_ = EdgesByPlace(edgesOf(flat_.hatchBuilder()->getLoops()));
  }

  NotedLoop along(const OdGeHatchLoop& loop) const {
    std::map<size_t, std::set<int>> places;
    int place = 0;
    NotedLoop noted;
    for (const auto& curve : loop.edges) {
      const int before = noted.loose;
      for (double share : looked) {
        bool isFound = false;
        edges_.visitAt(pointAlong(*curve, share),
                       [&](const Edge& edge) { places[edge.part].insert(place), isFound = true; });
        noted.loose += !isFound;
        ++place;
      }
      if (noted.loose - before == int(std::size(looked))) noted.gap = std::max(noted.gap, curve->length() * 1.001);
    }
    while (!places.empty()) {
      const auto most = std::ranges::max_element(places, {}, [](const auto& one) { return one.second.size(); });
      const std::set<int> taken = std::move(most->second);
      if (taken.empty()) break;
      noted.parts.push_back(named(most->first));
      places.erase(most);
      for (auto& [part, left] : places)
        for (int one : taken) left.erase(one);
    }
    return noted;
  }
  bool haveLeft(const OdGeHatchLoop& loop) const {
    constexpr double near = 1e-3, large = 0.05;  // of the whole length; short ones may close gaps
    double length = 0;
    for (const auto& curve : loop.edges) length += curve->length();
    return !edges_.isEmpty() && std::ranges::any_of(loop.edges, [&](const auto& curve) {
      return curve->length() > large * length && std::ranges::none_of(looked, [&](double share) {
               return edges_.isNear(pointAlong(*curve, share), near * length);
             });
    });
  }
  NotedLoop textWith(const HatchLoopInfo::Curves& box) const {
    for (const auto& text : level_.texts())
      if (isSameOutline(entityBoundaryEdges(*text->clone, normal_), box)) return {{named(numberOf(text->id))}};
    return {};
  }

  HatchLoopList takeTexts() {
    HatchLoopList boxes;
    seen_.appendTextBoxLoops(boxes);
    for (const auto& box : boxes) {
      const OdDbObjectId outermost = paths_[numberOf(box->text->id)][0];
      box->text->id = outermost, box->boundaryIds = {outermost};
    }
    return boxes;
  }

  std::optional<HatchCell> around(OdGePoint2d point) {
    if (!isSeenKnown_) seen_.evaluateHatch();
    isSeenKnown_ = true;
    OdArray<OdGeHatchLoop> loops;
    seen_.hatchBuilder()->getLoops(point, loops);
    if (loops.isEmpty() || !loops[0].closed) return {};
    for (OdGeHatchLoop& loop : loops) loop.putInOrder(1e-6);
    HatchCell cell;
    cell.outline = std::move(loops[0]);
    for (OdDbObjectId tag : cell.outline.tags) cell.parts.push_back(tag ? named(numberOf(tag)) : BoundaryPart());
    for (OdGeHatchLoop& loop : loops)
      if (loop.level == 1 && loop.closed) cell.islands.push_back(std::move(loop));
    return cell;
  }

  void add(const OdDbEntity& entity, const OdDbObjectIdArray& path, const OdGeMatrix3d& toWorld) {
    const auto* insertion = castTo<OdDbBlockReference>(&entity);
    if (insertion && !castTo<OdDbMInsertBlock>(&entity)) {
      const OdGeMatrix3d inner = toWorld * insertion->blockTransform();
      const ViewPrism window = window_.within(inner);
      const SeenLayers seen(*insertion);
      const auto addInner = [&](const OdDbEntity& part) {
        OdDbObjectIdArray own = path;
        own.append(part.objectId());
        add(part, own, inner);
      };
      forEachInBlock(insertion->blockTableRecord(), addInner, &window);
      return;
    }
    const int before = level_.edgeCount();
    const size_t texts = level_.texts().size();
    const OdDbObjectId tag = tagOf(paths_.size());
    level_.addEntity(entity, tag, &toWorld);
    if (level_.edgeCount() != before) flat_.addEntity(entity, tag, &toWorld);
    const bool isSeen = entity.visibility() == OdDb::kVisible && SeenLayers::show(entity);
    if (isSeen && (level_.edgeCount() != before || level_.texts().size() != texts))
      seen_.addEntity(entity, tag, &toWorld);
    paths_.push_back(path);
  }
  BoundaryPart named(size_t number) const {
    BoundaryPart part{paths_[number], {}, 0};
    splitXrefIdPath(part.ids, part.handles);
    return part;
  }

  const OdGeVector3d normal_;
  Builder level_, flat_, seen_;  // what lies in the plane, its edges as they are, and what shows of it
  ViewPrism window_;
  std::vector<OdDbObjectIdArray> paths_;
  EdgesByPlace edges_{{}};
  bool isSeenKnown_ = false;
};

HatchSurroundings::HatchSurroundings(const OdDbHatch& hatch, PartsAt when, double margin)
    : found_(std::make_unique<Found>(hatch, when, margin, boxAround(hatch))) {}
HatchSurroundings::HatchSurroundings(const OdDbHatch& hatch, const OdGeBoundBlock2d& area)
    : found_(std::make_unique<Found>(hatch, PartsAt::kNow, 0, area)) {}
HatchSurroundings::~HatchSurroundings() = default;
NotedLoop HatchSurroundings::along(const OdGeHatchLoop& loop) const { return found_->along(loop); }
bool HatchSurroundings::haveLeft(const OdGeHatchLoop& loop) const { return found_->haveLeft(loop); }
NotedLoop HatchSurroundings::textWith(const HatchLoopInfo::Curves& box) const { return found_->textWith(box); }
HatchLoopList HatchSurroundings::takeTexts() { return found_->takeTexts(); }
std::optional<HatchCell> HatchSurroundings::around(OdGePoint2d point) { return found_->around(point); }

int sideOf(const OdDbEntity& entity, const OdGeMatrix3d& toWorld, const OdGeCurve2d& edge, const OdGeVector3d& normal) {
  const auto* curve = castTo<OdDbCurve>(&entity);
  if (!curve || std::abs(toWorld.det()) < 1e-12) return 0;
  const OdGeMatrix3d toPart = toWorld.inverse() * OdGeMatrix3d::planeToWorld(normal);
  const double middle = (edge.getInterval().lowerBound() + edge.getInterval().upperBound()) / 2;
  OdGePoint3d point;
  OdGeVector3d along;
  double param = 0;
  if (curve->getClosestPointTo(toPart * OdGePoint3d(edge.evalPoint(middle)), toPart * OdGeVector3d::kZAxis, point) ||
      curve->getParamAtPoint(point, param) || curve->getFirstDeriv(param, along)) {
    return 0;
  }
  return along.dotProduct(toPart * OdGeVector3d(edge.firstDeriv(middle))) > 0 ? 1 : -1;
}

bool shareEdges(const HatchLoopInfo& a, const HatchLoopInfo& b, const OdGeVector3d& normal) {
  const HatchLoopInfo::Curves edges = loopEdgeCurves(a, normal), others = loopEdgeCurves(b, normal);
  return std::ranges::any_of(edges, [&](const auto& edge) {
    return std::ranges::any_of(others, [&](const auto& other) {
      const auto liesOn = [](const OdGeCurve2d& one, const OdGeCurve2d& longer) {
        return std::ranges::all_of(looked, [&](double share) {
          const OdGePoint2d p = pointAlong(one, share);
          return longer.distanceTo(p) <= reachAt(p);
        });
      };
      return liesOn(*edge, *other) || liesOn(*other, *edge);
    });
  });
}
double overlapOf(const OdGeBoundBlock2d& a, const OdGeBoundBlock2d& b) {
  const double width = std::min(a.maxPoint.x, b.maxPoint.x) - std::max(a.minPoint.x, b.minPoint.x);
  const double height = std::min(a.maxPoint.y, b.maxPoint.y) - std::max(a.minPoint.y, b.minPoint.y);
  return std::max(width, 0.0) * std::max(height, 0.0);
}

bool reachesInto(const HatchLoopInfo& loop, const HatchLoopInfo& area, const OdGeVector3d& normal) {
  const OdGeBooleanLoop shape = booleanLoopFromLoop(area, normal);
  return std::ranges::any_of(loopEdgeCurves(loop, normal), [&](const auto& edge) {
    return std::ranges::any_of(looked, [&](double share) {
      double distance = 0;
      return shape.pointLocation(pointAlong(*edge, share), distance) == OdGeLocation::inside && distance > 1e-6;
    });
  });
}

std::unique_ptr<HatchLoopInfo> replacingLoop(const HatchLoopInfo& old, HatchLoopInfo::Curves edges) {
  OdArray<int> types;
  edgeTypesOfCurves(edges, types);
  auto loop = std::make_unique<HatchLoopInfo>(old.loopType & ~OdDbHatch::kPolyline, std::move(edges), types);
  loop->boundaryIds = old.boundaryIds, loop->seedPoint = old.seedPoint;
  return loop;
}

bool isSameOutline(const HatchLoopInfo& a, const HatchLoopInfo& b, const OdGeVector3d& normal) {
  return isSameOutline(loopEdgeCurves(a, normal), loopEdgeCurves(b, normal));
}

HatchLoopList textBoxesOf(const ShownPart& text, const OdGeVector3d& normal) {
  Builder builder(true, normal);
  visitPart(text.at.id, text.when,
            [&](const OdDbEntity& entity) { builder.addEntity(entity, tagOf(0), &text.toWorld()); });
  HatchLoopList boxes;
  builder.appendTextBoxLoops(boxes);
  return boxes;
}

namespace {

std::vector<int> sidesOf(const OdGeHatchLoop& loop, const std::vector<ShownPart>& parts, const OdGeVector3d& normal) {
  std::vector<int> sides(parts.size());
  for (size_t i = 0; i < loop.edges.size(); ++i) {
    const size_t number = numberOf(loop.tags[i]);
    if (number >= sides.size() || sides[number]) continue;
    const ShownPart& part = parts[number];
    visitPart(part.at.id, part.when, [&](const OdDbEntity& entity) {
      sides[number] = sideOf(entity, part.toWorld(), *loop.edges[i], normal);
    });
  }
  return sides;
}

// The outlines of all that hangs together.
OdArray<OdGeHatchLoop> outlinesOf(Builder& framed) {
  framed.addExtentsFrame();
  framed.evaluateHatch();
  OdGeExtents2d box;
  framed.hatchBuilder()->getGeoExtents(box.minPoint, box.maxPoint);
  OdArray<OdGeHatchLoop> loops;
  framed.hatchBuilder()->getLoops(box.minPoint + OdGeVector2d(1, 1), loops);
  if (!loops.isEmpty()) loops.removeAt(0);  // the frame
  return loops;
}

}  // namespace

LaidLoop loopAlong(const std::vector<ShownPart>& parts, const HatchLoopInfo& old, double gap,
                   const OdGeVector3d& normal) {
  const OdGeBoundBlock2d box = curvesBoundBlock(loopEdgeCurves(old, normal));
  std::optional<OdGeHatchLoop> best;
  std::tuple<int, bool, double> rank;
  LaidLoop laid;
  const auto look = [&](OdArray<OdGeHatchLoop> cells) {
    for (OdGeHatchLoop& cell : cells) {
      if (!cell.closed) continue;
      cell.putInOrder(1e-6);
      std::set<OdDbObjectId> tags(cell.tags.begin(), cell.tags.end());
      tags.erase(OdDbObjectId());  // a closed gap
      if (tags.size() < parts.size()) continue;
      std::vector<int> sides = sidesOf(cell, parts, normal);
      bool isSame = true, isMirrored = true;
      for (size_t i = 0; i < parts.size(); ++i) {
        const int both = sides[i] * parts[i].part->side;
        isSame &= both >= 0, isMirrored &= both <= 0;
      }
      const bool holdsPoint = OdGeHatchBuilder::pointOnFace(old.seedPoint, cell.edges) == OdGeLocation::inside;
      const std::tuple now(isSame ? 2 : isMirrored ? 1 : 0, holdsPoint, overlapOf(box, curvesBoundBlock(cell.edges)));
      if (!best || now > rank) rank = now, best = std::move(cell), laid.sides = std::move(sides);
    }
  };
  const auto take = [&](Builder& builder) {
    for (size_t i = 0; i < parts.size(); ++i) {
      visitPart(parts[i].at.id, parts[i].when,
                [&](const OdDbEntity& entity) { builder.addEntity(entity, tagOf(i), &parts[i].toWorld()); });
    }
  };
  Builder builder(true, normal, gap), framed(true, normal, gap);
  take(builder);
  builder.evaluateHatch();
  look(builder.hatchBuilder()->getLoops());
  const bool isIsland = !(old.loopType & OdDbHatch::kExternal);
  if (isIsland && parts.size() > 1) take(framed), look(outlinesOf(framed));
  if (best) laid.loop = replacingLoop(old, std::move(best->edges));
  return laid;
}
