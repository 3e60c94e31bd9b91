#include "hatch/boundary_parts.h"

#include <map>
#include <ranges>
#include <set>

#include "annotation/hatch.h"
#include "annotation/nested_entity.h"
#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "blocks/minsert_block.h"
#include "boundary/edited_loops.h"
#include "boundary/loop_finder.h"
#include "boundary/loop_geometry.h"
#include "boundary/loop_nesting.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/follow_up.h"
#include "database/symbol_tables.h"
#include "entities/curve.h"
#include "geometry/same_place.h"

namespace {

constexpr wchar_t application[] = L"TARN_HATCH_ALONG";
constexpr size_t mostNoted = 300;  // other programs take only so much data with one object

// Ids lead to it from the outermost insertion; below a reference its file tells it by handles.
struct Part {
  OdDbObjectIdArray ids;
  OdArray<OdDbHandle> handles;
  int side = 0;  // the loop, counter-clockwise, runs along it forwards 1 or backwards -1; 0: it has no direction
};
struct Noted {
  std::vector<Part> parts;  // none: the loop isn't what they enclose
  int loose = 0;            // places on the loop where there is nothing
  double gap = 0;           // that was closed
};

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
  OdGeBoundBlock2d box;
  size_t part;
};
std::vector<Edge> edgesOf(const OdArray<OdGeHatchLoop>& loops) {
  std::vector<Edge> edges;
  for (const OdGeHatchLoop& loop : loops)
    for (size_t i = 0; i < loop.edges.size(); ++i)
      edges.push_back({loop.edges[i]->copy(), loop.edges[i]->orthoBoundBlock(), numberOf(loop.tags[i])});
  return edges;
}

double reachAt(OdGePoint2d p) { return 2 * slackAt(OdGePoint3d(p)); }
bool isAt(const Edge& edge, OdGePoint2d p) {
  const double reach = reachAt(p);
  OdGeBoundBlock2d around = edge.box;
  around.minPoint -= OdGeVector2d(reach, reach), around.maxPoint += OdGeVector2d(reach, reach);
  return around.contains(p) && edge.curve->distanceTo(p) <= reach;
}

constexpr double looked[] = {0.5, 0.03, 0.27, 0.76, 0.97};  // along each edge
OdGePoint2d pointAlong(const OdGeCurve2d& edge, double share) {
  const OdGeInterval range = edge.getInterval();
  return edge.evalPoint(range.lowerBound() + share * (range.upperBound() - range.lowerBound()));
}

OdGeHatchLoop inOrder(HatchLoopInfo::Curves curves) {
  OdGeHatchLoop loop;
  loop.edges = std::move(curves);
  loop.tags.resize(loop.edges.size());
  loop.putInOrder(1e-6);
  return loop;
}

// Whichever way each is cut into edges.
bool isSameOutline(const HatchLoopInfo::Curves& a, const HatchLoopInfo::Curves& b) {
  const auto liesOn = [](const HatchLoopInfo::Curves& one, const HatchLoopInfo::Curves& other) {
    std::vector<Edge> edges;
    for (const auto& curve : other) edges.push_back({curve->copy(), curve->orthoBoundBlock(), 0});
    return std::ranges::all_of(one, [&](const auto& curve) {
      return std::ranges::all_of(looked, [&](double share) {
        const OdGePoint2d p = pointAlong(*curve, share);
        return std::ranges::any_of(edges, [&](const Edge& edge) { return isAt(edge, p); });
      });
    });
  };
  return liesOn(a, b) && liesOn(b, a);
}

OdGeBoundBlock2d boxAround(const OdDbHatch& hatch) {
  OdGeBoundBlock2d box;
  for (int i = 0; i < hatch.numLoops(); ++i) {
    const OdGeBoundBlock2d own = curvesBoundBlock(loopEdgeCurves(*hatchLoopToInfo(hatch, i), hatch.normal()));
    box.addPoint(own.minPoint), box.addPoint(own.maxPoint);
  }
  return box;
}

// Of the drawing's own objects a command may have changed some.
enum class When { kNow, kBeforeCommand };

void visit(OdDbObjectId id, When when, const std::function<void(const OdDbEntity&)>& visit) {
  const auto now = open<OdDbEntity>(id);
  const auto* before = castTo<OdDbEntity>(when == When::kBeforeCommand ? objectBeforeCommand(id) : nullptr);
  if (const OdDbEntity* entity = before ? before : now.get()) visit(*entity);
}

// All that lies at the loops, whether it is seen at the moment or not.
class Contents {
 public:
  explicit Contents(const OdDbHatch& hatch, When when = When::kNow)
      : normal_(hatch.normal()), level_(true, normal_), flat_(false, normal_) {
    const OdGeBoundBlock2d box = boxAround(hatch);
    const double reach = reachAt(box.maxPoint);
    const OdGePoint2d low = box.minPoint - OdGeVector2d(reach, reach), high = box.maxPoint + OdGeVector2d(reach, reach);
    window_.toView = OdGeMatrix3d::worldToPlane(normal_);
    window_.polygon = {low, {high.x, low.y}, high, {low.x, high.y}};
    OdDbObjectIdArray boundaries;
    hatch.getAssocObjIds(boundaries);
    for (OdDbObjectId id : boundaries) visit(id, when, [&](const OdDbEntity& entity) { add(entity, {id}, {}); });
    flat_.evaluateHatch();
    edges_ = edgesOf(flat_.hatchBuilder()->getLoops());
  }

  // Those that a loop runs along, as few as will do.
  Noted along(const OdGeHatchLoop& loop) const {
    std::map<size_t, std::set<int>> places;
    int place = 0;
    Noted noted;
    for (const auto& curve : loop.edges) {
      const int before = noted.loose;
      for (double share : looked) {
        const OdGePoint2d p = pointAlong(*curve, share);
        bool isFound = false;
        for (const Edge& edge : edges_)
          if (isAt(edge, p)) places[edge.part].insert(place), isFound = true;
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
  // The text that a loop is the box of.
  Noted textWith(const HatchLoopInfo::Curves& box) const {
    for (const auto& text : level_.texts())
      if (isSameOutline(entityBoundaryEdges(*text->clone, normal_), box)) return {{named(numberOf(text->id))}};
    return {};
  }

 private:
  void add(const OdDbEntity& entity, const OdDbObjectIdArray& path, const OdGeMatrix3d& toWorld) {
    const auto* insertion = castTo<OdDbBlockReference>(&entity);
    if (insertion && !castTo<OdDbMInsertBlock>(&entity)) {
      const OdGeMatrix3d inner = toWorld * insertion->blockTransform();
      const ViewPrism window = window_.within(inner);
      const auto addInner = [&](const OdDbEntity& part) {
        OdDbObjectIdArray own = path;
        own.append(part.objectId());
        add(part, own, inner);
      };
      forEachInBlock(insertion->blockTableRecord(), addInner, &window);
      return;
    }
    const int before = level_.edgeCount();
    const OdDbObjectId tag = tagOf(paths_.size());
    level_.addEntity(entity, tag, &toWorld);
    if (level_.edgeCount() != before) flat_.addEntity(entity, tag, &toWorld);
    paths_.push_back(path);
  }
  Part named(size_t number) const {
    Part part{paths_[number], {}, 0};
    splitXrefIdPath(part.ids, part.handles);
    return part;
  }

  const OdGeVector3d normal_;
  Builder level_, flat_;  // what lies in the plane, and its edges as they are
  ViewPrism window_;
  std::vector<OdDbObjectIdArray> paths_;
  std::vector<Edge> edges_;
};

struct Shown {
  const Part* part;
  NestedObject at;
  When when;
  const OdGeMatrix3d& toWorld() const { return when == When::kNow ? at.toWorld : at.toWorldBefore; }
};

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

std::vector<int> sidesOf(const OdGeHatchLoop& loop, const std::vector<Shown>& parts, const OdGeVector3d& normal) {
  std::vector<int> sides(parts.size());
  for (size_t i = 0; i < loop.edges.size(); ++i) {
    const size_t number = numberOf(loop.tags[i]);
    if (number >= sides.size() || sides[number]) continue;
    const Shown& part = parts[number];
    visit(part.at.id, part.when,
          [&](const OdDbEntity& entity) { sides[number] = sideOf(entity, part.toWorld(), *loop.edges[i], normal); });
  }
  return sides;
}

double overlapOf(const OdGeBoundBlock2d& a, const OdGeBoundBlock2d& b) {
  const double width = std::min(a.maxPoint.x, b.maxPoint.x) - std::max(a.minPoint.x, b.minPoint.x);
  const double height = std::min(a.maxPoint.y, b.maxPoint.y) - std::max(a.minPoint.y, b.minPoint.y);
  return std::max(width, 0.0) * std::max(height, 0.0);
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

bool reachesInto(const HatchLoopInfo& loop, const HatchLoopInfo& area, const OdGeVector3d& normal) {
  const OdGeBooleanLoop shape = booleanLoopFromLoop(area, normal);
  return std::ranges::any_of(loopEdgeCurves(loop, normal), [&](const auto& edge) {
    return std::ranges::any_of(looked, [&](double share) {
      double distance = 0;
      return shape.pointLocation(pointAlong(*edge, share), distance) == OdGeLocation::inside && distance > 1e-6;
    });
  });
}

struct Laid {
  std::unique_ptr<HatchLoopInfo> loop;  // null: there is none
  std::vector<int> sides;
};

// The loop that runs along all these parts now, on the sides that it did.
Laid loopAlong(const std::vector<Shown>& parts, const HatchLoopInfo& old, double gap, const OdGeVector3d& normal) {
  const OdGeBoundBlock2d box = curvesBoundBlock(loopEdgeCurves(old, normal));
  std::optional<OdGeHatchLoop> best;
  std::tuple<bool, bool, double> rank;
  Laid laid;
  const auto look = [&](OdArray<OdGeHatchLoop> cells) {
    for (OdGeHatchLoop& cell : cells) {
      if (!cell.closed) continue;
      cell.putInOrder(1e-6);
      std::set<OdDbObjectId> tags(cell.tags.begin(), cell.tags.end());
      tags.erase(OdDbObjectId());  // a closed gap
      if (tags.size() < parts.size()) continue;
      std::vector<int> sides = sidesOf(cell, parts, normal);
      bool isSameSide = true;
      for (size_t i = 0; i < parts.size(); ++i)
        isSameSide &= !parts[i].part->side || !sides[i] || sides[i] == parts[i].part->side;
      const bool holdsPoint = OdGeHatchBuilder::pointOnFace(old.seedPoint, cell.edges) == OdGeLocation::inside;
      const std::tuple now(isSameSide, holdsPoint, overlapOf(box, curvesBoundBlock(cell.edges)));
      if (!best || now > rank) rank = now, best = std::move(cell), laid.sides = std::move(sides);
    }
  };
  const auto take = [&](Builder& builder) {
    for (size_t i = 0; i < parts.size(); ++i) {
      visit(parts[i].at.id, parts[i].when,
            [&](const OdDbEntity& entity) { builder.addEntity(entity, tagOf(i), &parts[i].toWorld()); });
    }
  };
  Builder builder(true, normal, gap), framed(true, normal, gap);
  take(builder);
  builder.evaluateHatch();
  look(builder.hatchBuilder()->getLoops());
  const bool isIsland = !(old.loopType & OdDbHatch::kExternal);
  if (isIsland && parts.size() > 1) take(framed), look(outlinesOf(framed));
  if (!best) return laid;
  OdArray<int> types;
  edgeTypesOfCurves(best->edges, types);
  laid.loop = std::make_unique<HatchLoopInfo>(old.loopType & ~OdDbHatch::kPolyline, std::move(best->edges), types);
  laid.loop->boundaryIds = old.boundaryIds, laid.loop->seedPoint = old.seedPoint;
  return laid;
}

bool isSameOutline(const HatchLoopInfo& a, const HatchLoopInfo& b, const OdGeVector3d& normal) {
  return isSameOutline(loopEdgeCurves(a, normal), loopEdgeCurves(b, normal));
}

// ---- Notes ----

OdString textOf(const Part& part) {
  OdString text = part.side > 0 ? L"+" : part.side < 0 ? L"-" : L"0";
  for (OdDbHandle handle : part.handles) text += L" " + handle.ascii();
  return text;
}
Part partOf(const OdString& text) {
  Part part{{}, {}, text.starts_with(L'+') ? 1 : text.starts_with(L'-') ? -1 : 0};
  const wchar_t* at = text.c_str() + (text.empty() ? 0 : 1);
  for (wchar_t* next = nullptr; const uint64_t handle = std::wcstoull(at, &next, 16); at = next)
    part.handles.append(OdDbHandle(handle));
  return part;
}

using Notes = std::vector<Noted>;  // of each loop

OdResBufList stored(const Notes& notes) {
  OdResBufList data{{1001, application}, {1070, 1}};
  for (const Noted& note : notes) {
    data.push_back({1071, int32_t(note.loose)}), data.push_back({1040, note.gap});
    for (const Part& part : note.parts) {
      for (OdDbObjectId id : part.ids) data.push_back({1005, id.handle().ascii()});
      data.push_back({1000, textOf(part)});
    }
  }
  return data;
}
Notes notesOf(const OdDbHatch& hatch) {
  Notes notes;
  OdDbObjectIdArray ids;
  for (const OdResBuf& item : hatch.xData(application)) {
    if (item.type == 1071) notes.push_back({{}, int(item.integer())});
    if (notes.empty()) continue;
    if (item.type == 1040) notes.back().gap = item.real();
    if (item.type == 1005) ids.append(hatch.database()->getOdDbObjectId(OdDbHandle(item.text())));
    if (item.type != 1000) continue;
    Part part = partOf(item.text());
    part.ids = std::exchange(ids, {});
    notes.back().parts.push_back(std::move(part));
  }
  if (int(notes.size()) != hatch.numLoops()) notes.clear();
  return notes;
}

bool showsOthers(OdDbObjectId id) { return id.objectClass() == OdDbBlockReference::desc(); }
bool liesInOthers(const HatchLoopInfo& loop) { return std::ranges::any_of(loop.boundaryIds, showsOthers); }

struct Found {
  std::vector<Shown> shown;
  bool isHidden = false;  // a file is missing or unloaded
  size_t gone = 0;
};
Found find(const std::vector<Part>& parts, const OdDbDatabase& drawing, When when = When::kNow) {
  Found found;
  // Then others have the handles that are known.
  const auto isOther = [&](const OdDbDatabase* file) { return heldBefore(drawing, *file) == HeldDrawing::kOther; };
  for (const Part& part : parts) {
    found.shown.push_back({&part, nestedObject(part.ids, part.handles), when});
    const NestedObject& object = found.shown.back().at;
    found.isHidden |= object.isFileMissing;
    found.gone += !object.id || std::ranges::any_of(object.files, isOther);
  }
  return found;
}

// What can't be told again has no parts.
struct AllNotes {
  Notes ofLoops;
  bool areInReferences = false;
  size_t count = 0;
};
AllNotes takeNotes(const OdDbHatch& hatch, const OdDbDatabase& drawing, When when) {
  AllNotes notes{Notes(size_t(hatch.numLoops()))};
  std::optional<Contents> contents;
  for (int i = 0; i < hatch.numLoops(); ++i) {
    const auto loop = hatchLoopToInfo(hatch, i);
    if (when == When::kNow && !liesInOthers(*loop)) continue;
    if (!contents) contents.emplace(hatch, when);
    HatchLoopInfo::Curves curves = loopEdgeCurves(*loop, hatch.normal());
    const bool isText = loop->loopType & OdDbHatch::kTextbox;
    Noted& note = notes.ofLoops[size_t(i)];
    note = isText ? contents->textWith(curves) : contents->along(inOrder(std::move(curves)));
    for (const Part& part : note.parts) notes.areInReferences |= !part.handles.isEmpty();
    notes.count += note.parts.size() + 1;
    if (isText) continue;
    const Laid laid = loopAlong(find(note.parts, drawing, when).shown, *loop, note.gap, hatch.normal());
    const bool isSame = laid.loop && isSameOutline(*laid.loop, *loop, hatch.normal());
    if (!isSame) note.parts.clear();
    for (size_t k = 0; k < note.parts.size(); ++k) note.parts[k].side = laid.sides[k];
  }
  return notes;
}

bool isHidden(const OdDbHatch& hatch) {
  return std::ranges::any_of(notesOf(hatch),
                             [&](const Noted& note) { return find(note.parts, *hatch.database()).isHidden; });
}

}  // namespace

void noteParts(OdDbHatch& hatch, bool alsoInBlocks) {
  if (isHidden(hatch)) return;  // what is known may be right again
  AllNotes notes = takeNotes(hatch, *hatch.database(), When::kNow);
  if (notes.count > mostNoted) notes.ofLoops.clear();
  const OdResBufList old = hatch.xData(application);
  const OdResBufList data = alsoInBlocks || notes.areInReferences ? stored(notes.ofLoops) : OdResBufList();
  if (data == old) return;
  registerApplication(hatch.database(), application);
  hatch.setXData(data.empty() ? OdResBufList{{1001, application}} : data);
}

namespace {

class Follow {
 public:
  Follow(OdDbHatch& hatch, const OdDbHatch& before, Notes notes, bool isNoted, const HeirsOfParts& heirs)
      : hatch_(hatch), before_(before), normal_(hatch.normal()), notes_(std::move(notes)), isNoted_(isNoted) {
    notes_.resize(size_t(before.numLoops()));
    for (Noted& note : notes_) {
      for (Part& part : note.parts) {
        for (OdDbObjectId& id : part.ids)
          if (const auto heir = heirs.find(id); heir != heirs.end()) id = heir->second;
      }
    }
  }

  FollowedParts run() {
    for (int i = 0; i < before_.numLoops(); ++i) {
      const Fate fate = look(hatchLoopToInfo(before_, i), notes_[size_t(i)]);
      if (fate == Fate::kHidden) return FollowedParts::kStay;
      if (fate == Fate::kLost) return FollowedParts::kLost;
      isChanged_ |= fate == Fate::kChanged;
    }
    if (!isChanged_ && hatch_.hasSameLoopsAs(before_)) return FollowedParts::kStay;
    return isWritten() ? FollowedParts::kFollow : FollowedParts::kLost;
  }

 private:
  enum class Fate { kSame, kChanged, kLost, kHidden };

  Fate keep(std::unique_ptr<HatchLoopInfo> loop, Fate fate = Fate::kSame) {
    loops_.push_back(std::move(loop));
    return fate;
  }

  Fate look(std::unique_ptr<HatchLoopInfo> old, const Noted& note) {
    if (note.parts.empty() && !liesInOthers(*old)) return keep(std::move(old));
    const Found found = find(note.parts, *hatch_.database());
    if (found.isHidden) return Fate::kHidden;
    if (old->loopType & OdDbHatch::kTextbox) return lookAtText(std::move(old), found);
    if (!note.parts.empty() && !found.gone) {
      Laid laid = loopAlong(found.shown, *old, note.gap, normal_);
      if (!laid.loop) return Fate::kLost;
      if (isSameOutline(*laid.loop, *old, normal_)) return keep(std::move(old));
      return keep(std::move(laid.loop), Fate::kChanged);
    }
    // Other objects may lie in their places.
    if (!contents_) contents_.emplace(hatch_);
    const Noted now = contents_->along(inOrder(loopEdgeCurves(*old, normal_)));
    const bool isThere = now.loose <= note.loose;
    if (note.parts.empty()) return isThere || !isNoted_ ? keep(std::move(old)) : Fate::kLost;
    const Laid laid = loopAlong(find(now.parts, *hatch_.database()).shown, *old, note.gap, normal_);
    if (isThere && laid.loop && isSameOutline(*laid.loop, *old, normal_)) return keep(std::move(old));
    const bool isErasedIsland = !(old->loopType & OdDbHatch::kExternal) && found.gone == note.parts.size();
    return isErasedIsland ? Fate::kChanged : Fate::kLost;
  }

  Fate lookAtText(std::unique_ptr<HatchLoopInfo> old, const Found& found) {
    if (found.shown.empty()) return keep(std::move(old));
    if (found.gone) return Fate::kChanged;
    const Shown& text = found.shown[0];
    Builder builder(true, normal_);
    visit(text.at.id, text.when,
          [&](const OdDbEntity& entity) { builder.addEntity(entity, tagOf(0), &text.toWorld()); });
    HatchLoopList boxes;
    builder.appendTextBoxLoops(boxes);
    if (boxes.empty()) return Fate::kChanged;
    // Each line of a long one has its own.
    const OdGeBoundBlock2d before = curvesBoundBlock(loopEdgeCurves(*old, normal_));
    const auto distance = [&](const std::unique_ptr<HatchLoopInfo>& box) {
      return curvesBoundBlock(loopEdgeCurves(*box, normal_)).minPoint.distanceTo(before.minPoint);
    };
    std::unique_ptr<HatchLoopInfo>& box = *std::ranges::min_element(boxes, {}, distance);
    if (isSameOutline(*box, *old, normal_)) return keep(std::move(old));
    box->text->id = old->boundaryIds.first(), box->boundaryIds = old->boundaryIds;
    return keep(std::move(box), Fate::kChanged);
  }

  // False: what the hatch left free would have to be cut.
  bool isWritten() {
    std::set<const HatchLoopInfo*> outer;
    for (const auto& loop : loops_)
      if (loop->loopType & OdDbHatch::kExternal) outer.insert(loop.get());
    std::vector<HatchLoopInfo*> all, sorted;
    for (const auto& loop : loops_) all.push_back(loop.get());
    HatchLoopSorter sorter(normal_, all);
    sorter.sort();
    if (!sorter.getAllLoops(sorted)) return false;
    const auto hasLeft = [&](const HatchLoopInfo* loop) {
      return loop->loopType & OdDbHatch::kExternal && !outer.contains(loop);
    };
    const auto isAtEdge = [&](const HatchLoopInfo* loop) {
      return hasLeft(loop) &&
             std::ranges::any_of(outer, [&](const HatchLoopInfo* area) { return reachesInto(*loop, *area, normal_); });
    };
    std::erase_if(sorted, [&](const HatchLoopInfo* loop) { return hasLeft(loop) && !isAtEdge(loop); });
    const auto isText = [](const HatchLoopInfo* loop) { return (loop->loopType & OdDbHatch::kTextbox) != 0; };
    if (std::ranges::any_of(sorted, [&](const HatchLoopInfo* loop) { return !isText(loop) && isAtEdge(loop); }))
      return false;
    settlePoints();
    removeAllHatchLoops(hatch_);
    for (const HatchLoopInfo* loop : sorted) appendLoopToHatch(*loop, hatch_);
    return true;
  }

  // The picked point stays where it can; islands have that of the loop around them.
  void settlePoints() {
    for (auto& loop : loops_) {
      const OdGePoint2d before = loop->seedPoint;
      HatchLoopEntry entry;
      entry.loop = std::move(loop);
      const bool isNew = entry.ensureSeedPoint();
      loop = std::move(entry.loop);
      for (auto& other : loops_)
        if (isNew && other && !(other->loopType & OdDbHatch::kExternal) && other->seedPoint == before)
          other->seedPoint = loop->seedPoint;
    }
  }

  OdDbHatch& hatch_;
  const OdDbHatch& before_;
  const OdGeVector3d normal_;
  Notes notes_;
  const bool isNoted_;
  bool isChanged_ = false;
  HatchLoopList loops_;
  std::optional<Contents> contents_;
};

}  // namespace

FollowedParts followParts(OdDbHatch& hatch, const HeirsOfParts& heirs) {
  const bool isNoted = !hatch.xData(application).empty();
  const FollowedParts followed = Follow(hatch, hatch, notesOf(hatch), isNoted, heirs).run();
  const bool isForOnce = !heirs.empty() || followed == FollowedParts::kLost;
  if (isForOnce && isNoted) hatch.setXData({{1001, application}});
  return followed;
}

std::optional<FollowedParts> followMovedParts(OdDbHatch& hatch) {
  OdDbObjectIdArray boundaries;
  hatch.getAssocObjIds(boundaries);
  if (std::ranges::none_of(boundaries, showsOthers) || std::ranges::any_of(boundaries, &OdDbObjectId::isErased))
    return {};
  if (isHidden(hatch)) return FollowedParts::kStay;  // it follows when the file is there again
  const auto* before = castTo<OdDbHatch>(objectBeforeCommand(hatch.objectId()));
  if (!before) before = &hatch;
  if (before->normal() != hatch.normal()) return {};
  const AllNotes notes = takeNotes(*before, *hatch.database(), When::kBeforeCommand);
  for (int i = 0; i < before->numLoops(); ++i)
    if (notes.ofLoops[size_t(i)].parts.empty()) return {};
  return Follow(hatch, *before, notes.ofLoops, true, {}).run();
}
