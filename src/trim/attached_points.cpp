/*
 * Keeps dimensions and leaders attached while the object they refer to is cut, joined or exploded.
 * An AttachedPoints reads the associations among the object's persistent reactors and records each
 * attached point in the object's own space, so it has to be built while the object still has its
 * old geometry. Afterwards moveTo, joinTo or explodeTo seek the piece that has the recorded place
 * and rewrite the reference through store, which puts the containers back and adds reactors. They
 * end with forget, which drops reactors that have lost their purpose. Converting an old 2D
 * polyline goes another way: vertex ids are translated into segment numbers.
 */
#include "trim/attached_points.h"

#include "annotation/dimension.h"
#include "annotation/leader.h"
#include "annotation/radial_dimension.h"
#include "annotation/renumbered_segment.h"
#include "blocks/block_reference.h"
#include "boundary/boundary_objects.h"
#include "entities/curve.h"
#include "entities/other_scales.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/polyline_shape.h"
#include "entities/vertex.h"
#include "entities/viewport.h"
#include "prompts/point_references.h"

namespace {

using Ref = OdDbOsnapPointRef;

// Point references looked at in each association, indexes 0 to 3. forget() writes out the same
// four by hand, so both have to change together.
constexpr int references = 4;
const OdGeTol same(1e-6);

// How many containers lead to the object; -1: another one is named. Of an old polyline it may be a vertex alone.
int containersOf(const OdDbFullSubentPath& path, OdDbObjectId object) {
  const OdDbObjectIdArray& ids = path.objectIds;
  // The index in the path equals the number of containers before the object: {insert, line} gives
  // 1 for the line. An empty path leaves here too, so last() below has an element to return.
  if (const int at = ids.find(object); at >= 0 || ids.isEmpty()) return at;
  const auto vertex = open<OdDbVertex>(ids.last());
  // The vertex stands where its polyline would, so {insert, vertex} also means one container.
  return vertex && vertex->ownerId() == object ? ids.length() - 1 : -1;
}

// A leader has a point at index 0 alone. No point at an index makes add() pass over that
// reference.
std::optional<OdGePoint3d> pointOf(const OdDbEntity& annotation, int index) {
  if (const auto* leader = castTo<OdDbLeader>(&annotation))
    return index ? std::nullopt : std::optional(OdGePoint3d(leader->vertexAt(0)));
  const auto* dimension = castTo<OdDbDimension>(&annotation);
  const OdGePoint3d* point = dimension ? dimension->associationPoint(index) : nullptr;
  return point ? std::optional(*point) : std::nullopt;
}

// Counts from 0, while edges in a path count from 1; an edge index of 0 therefore gives -1, no
// segment. The path must not be empty, which add() ensures by asking containersOf() first.
int segmentOf(const OdDbFullSubentPath& path) {
  const auto vertex = open<OdDbVertex>(path.objectIds.last());
  if (const auto polyline = open<OdDbEntity>(vertex ? vertex->ownerId() : OdDbObjectId()))
    return vertexIdsOf(*polyline).find(vertex->objectId());
  return path.subentId.index - 1;
}

// Containers come outermost first, so each inner transform is multiplied on the right and acts on
// the point earlier. Without containers the result is the identity.
OdGeMatrix3d transformOf(const OdDbObjectIdArray& containers) {
  OdGeMatrix3d toWorld;
  for (OdDbObjectId id : containers) {
    if (const auto insert = open<OdDbBlockReference>(id)) toWorld = toWorld * insert->blockTransform();
    if (const auto viewport = open<OdDbViewport>(id)) toWorld = toWorld * viewport->modelToPaper();
  }
  return toWorld;
}

// Both paths of a reference without the containers, or behind them again.
template <class Change>
void changePaths(Ref& reference, const Change& change) {
  for (const bool isOther : {false, true}) {
    OdDbFullSubentPath path = isOther ? reference.getIntIdPath() : reference.getIdPath();
    // A reference that is no crossing may have an empty second path. Skipping it lets `change`
    // rely on at least one id, as store() does with first().
    if (path.objectIds.isEmpty()) continue;
    change(path.objectIds);
    isOther ? reference.setIntIdPath(path) : reference.setIdPath(path);
  }
}
Ref without(const OdDbObjectIdArray& containers, Ref reference) {
  changePaths(reference, [&](OdDbObjectIdArray& ids) {
    // The path has to be longer than the containers, so the object itself is left over: {insert,
    // line} without {insert} is {line}. A path that begins otherwise stays as it is.
    if (ids.length() > containers.length() && std::equal(containers.begin(), containers.end(), ids.begin()))
      ids.erase(ids.begin(), ids.begin() + containers.length());
  });
  return reference;
}

DimAssocPointRef placeOn(const OdDbCurve& curve, Ref::OsnapType type, const OdGePoint3d& point) {
  DimAssocPointRef place;
  place.osnapType = type;
  place.path = {{curve.objectId()}, {}};
  referTo(curve, point, place);
  return place;
}

// Takes over the snap type from the place as well, since referTo() may have settled on another
// one; explodeTo() checks for that. The second path of a crossing isn't touched.
void attach(Ref& reference, const OdDbCurve& curve, const OdGePoint3d& point) {
  const DimAssocPointRef moved = placeOn(curve, reference.osnapType(), point);
  reference.setOsnapType(moved.osnapType);
  reference.setNearPointParam(moved.nearPointParam);
  reference.setIdPath(moved.path);
}

// Of a circle, an arc, or the round edge of a solid.
OdGeVector3d axisOf(OdDbObjectId object, int edge) {
  // A curve answers for itself and `edge` is ignored. If the object or the edge can't be had, the
  // result is the zero vector, which means no known axis.
  const auto entity = open<OdDbEntity>(object);
  if (castTo<OdDbCurve>(entity.get())) return entity->normal();
  const auto part = entity ? entity->subentPtr({{object}, {OdDb::kEdgeSubentType, edge}}) : nullptr;
  return part ? part->normal() : OdGeVector3d();
}

// A radius of 0 means that only the place counts. Otherwise the tolerance grows with the radius:
// 1e-6 up to radius 1, but 5e-4 at radius 500.
bool isAt(const Ref& reference, const OdGePoint3d& point, double radius) {
  Ref::Place place;
  return reference.find(point, place) && place.point.isEqualTo(point, same) &&
         (radius <= 0 || std::abs(place.radius - radius) < 1e-6 * std::max(1.0, radius));
}

// Where an end has been led that lies at no corner any more.
OdGePoint3d cornerNear(const OdDbCurve& curve, const OdGePoint3d& point, double reach) {
  OdGePoint3dArray ends;
  curve.getOsnapPoints(OdDb::kSnapEnd, 0, point, point, {}, ends);
  // With a reach of 0.5, an end 0.3 away is taken, while one 0.7 away leaves the point where it
  // was. The same goes for a curve that yields no ends.
  const auto nearest = std::ranges::min_element(ends, {}, [&](const auto& end) { return end.distanceTo(point); });
  return nearest != ends.end() && nearest->distanceTo(point) <= reach ? *nearest : point;
}

// The vertices of an old polyline that was cut are others.
bool hasLostVertex(const Ref& reference, OdDbObjectId object) {
  const auto polyline = open<OdDbEntity>(object);
  const OdDbObjectId named = reference.getIdPath().objectIds.last();
  // A path that ends in the polyline itself has no vertex to lose. It counts as lost only if the
  // polyline can still be opened and no longer lists the named id.
  return polyline && named != object && !vertexIdsOf(*polyline).contains(named);
}

// Of an old polyline that is no curve; else none.
std::vector<PathSegment> segmentsOf(const OdDbEntity& polyline) {
  std::vector<PathSegment> segments;
  if (const auto* flat = castTo<OdDb2dPolyline>(&polyline); flat && flat->polyType() == OdDb::k2dSimplePoly)
    segments = ::segmentsOf(flat->shape());
  if (const auto* free = castTo<OdDb3dPolyline>(&polyline); free && free->polyType() == OdDb::k3dSimplePoly) {
    const auto vertices = free->vertices();
    const size_t count = vertices.size();
    // Four vertices give three segments, or four if closed, the last one leading back to the first
    // by the modulo. Adding to `i` instead of subtracting from `count` keeps the unsigned
    // comparison right for no vertices at all.
    for (size_t i = 0; i + (free->isClosed() ? 0 : 1) < count; ++i)
      segments.push_back({vertices[i]->position(), vertices[(i + 1) % count]->position()});
  }
  return segments;
}

}  // namespace

AttachedPoints::AttachedPoints(OdDbObjectId object) { add(object); }
AttachedPoints::AttachedPoints(const OdDbObjectIdArray& objects) {
  for (OdDbObjectId object : objects) add(object);
}

// Each association offers up to four references with two paths each, and each path that leads to
// the object makes an entry. Where an object crosses itself, one reference thus makes two.
void AttachedPoints::add(OdDbObjectId object) {
  std::vector<OdDbObjectId> reactors;
  if (auto entity = open<OdDbEntity>(object)) reactors = entity->persistentReactors();
  for (OdDbObjectId id : reactors) {
    auto association = open<OdDbDimAssoc>(id);
    auto annotation = association ? open<OdDbEntity>(association->dimObjId()) : Opened<OdDbEntity>();
    for (int i = 0; annotation && i < references; ++i) {
      const Ref* reference = association->pointRef(i);
      const auto point = reference ? pointOf(*annotation, i) : std::nullopt;
      for (const bool isCrossed : {false, true}) {
        // Without a point the path stays empty, containersOf() gives -1 and the loop moves on.
        // Only so may the lines below use `*point` and `*reference`.
        const OdDbFullSubentPath path = !point      ? OdDbFullSubentPath()
                                        : isCrossed ? reference->getIntIdPath()
                                                    : reference->getIdPath();
        const int count = containersOf(path, object);
        if (count < 0) continue;
        Entry entry{id, object, i, segmentOf(path), {}, *point, 0, 0, {}, isCrossed};
        entry.containers.insert(entry.containers.end(), path.objectIds.begin(), path.objectIds.begin() + count);
        // From the space of the annotation into that of the object, so that pieces can be compared
        // without their containers. In an insert moved by (10, 0), the point (12, 0) becomes (2,
        // 0).
        entry.point.transformBy(transformOf(entry.containers).inverse());
        Ref::Place place;
        const auto* round = dynamic_cast<const RoundDimension*>(annotation.get());
        // Lengths have to be brought into the object's units as well: 6 measured in an insert of
        // scale 2 is 3 here.
        if (round) place.measured = round->chordPoint().distanceTo(*point) / transformOf(entry.containers).scale();
        // A sheet doesn't tell how high it lies, and the annotation may not have followed yet.
        const bool isKnown = !reference->isCrossing() && without(entry.containers, *reference).find(entry.point, place);
        if (isKnown) entry.point = place.point;
        // `radius` is set for round dimensions alone and must be met again later, or the point
        // isn't attached. `rim` is set for other annotations at a centre too and merely helps to
        // find the round edge again.
        if (isKnown && round && reference->osnapType() == Ref::kCen) entry.radius = place.radius;
        if (isKnown && reference->osnapType() == Ref::kCen) {
          entry.rim = entry.radius;
          if (entry.rim <= 0 && !castTo<OdDbCurve>(open<OdDbEntity>(object).get())) {
            const auto edge = without(entry.containers, *reference).nameRoundEdge(entry.point, 0);
            if (edge) entry.rim = edge->radius, place.edge = edge->edge;
          }
          if (entry.rim > 0) entry.axis = axisOf(object, place.edge);
        }
        entries_.push_back(std::move(entry));
        // Read once per object, at its first entry. moveToRemaining() needs this old state to tell
        // which segment has become which.
        if (const auto [at, isNew] = oldSegments_.try_emplace(object); isNew)
          if (const auto polyline = open<OdDbEntity>(object)) at->second = segmentsOf(*polyline);
      }
    }
  }
}

// The first piece that passes through the recorded point gets the reference, so at a point shared
// by two pieces their order decides. An entry whose association or reference is gone counts as
// done.
void AttachedPoints::moveTo(const OdDbObjectIdArray& pieces) const {
  for (const Entry& entry : entries_) {
    const auto association = open<OdDbDimAssoc>(entry.association);
    const Ref* reference = association ? association->pointRef(entry.index) : nullptr;
    bool isMoved = !reference;
    for (size_t i = 0; !isMoved && i < pieces.size(); ++i) {
      auto piece = open<OdDbCurve>(pieces[i]);
      OdGePoint3d nearest;
      const bool isOn = piece && !piece->getClosestPointTo(entry.point, nearest) && nearest.isEqualTo(entry.point);
      if (!isOn) continue;
      Ref moved = without(entry.containers, *reference);
      if (entry.isCrossed) {
        // Here the object is the second partner of a crossing, so only that path changes and the
        // first partner keeps its own.
        moved.setIntIdPath(placeOn(*piece, moved.osnapType(), entry.point).path);
      } else {
        attach(moved, *piece, entry.point);
      }
      piece.close();
      store(entry, moved);
      isMoved = true;
    }
    // Centres lie beside the curve, and some points were on what was cut off.
    if (!isMoved && hasLostVertex(*reference, entry.object)) moveToRemaining(entry, pieces);
  }
  forget();
}

// For polylines whose vertices were replaced: finds the segment by comparing old and new ones
// instead of by the point. Without old segments, for the second path of a crossing, or without a
// segment number, the reference is left alone.
void AttachedPoints::moveToRemaining(const Entry& entry, const OdDbObjectIdArray& pieces) const {
  const std::vector<PathSegment>& old = oldSegments_.at(entry.object);
  if (old.empty() || entry.isCrossed || entry.segment < 0) return;
  Ref moved = without(entry.containers, *open<OdDbDimAssoc>(entry.association)->pointRef(entry.index));
  for (OdDbObjectId id : pieces) {
    auto piece = open<OdDbEntity>(id);
    const std::vector<PathSegment> now = piece ? segmentsOf(*piece) : std::vector<PathSegment>();
    if (now.empty()) continue;
    // Without an answer from renumbered(), number and type stay as they were. Segment 4 of a piece
    // with only three is then refused below, and the next piece gets its turn.
    const SamePlace same = renumbered(old, now, entry.segment, moved.osnapType(), entry.point)
                               .value_or(SamePlace{entry.segment, moved.osnapType()});
    if (same.segment < 0 || same.segment >= int(now.size())) continue;
    moved.setOsnapType(same.type);
    // Names both the vertex at the segment's index and the edge, counted from 1: segment 2 becomes
    // the third vertex and edge 3. segmentOf() reads it back the same way.
    moved.setIdPath({{id, vertexIdsOf(*piece)[size_t(same.segment)]}, {OdDb::kEdgeSubentType, same.segment + 1}});
    // Only centres are checked against the recorded place; the other types follow their segment.
    if (moved.osnapType() == Ref::kCen && !isAt(moved, entry.point, entry.radius)) continue;
    piece.close();
    return store(entry, moved);
  }
  OdDbDimAssoc::detach(open<OdDbDimAssoc>(entry.association)->dimObjId(), entry.index);
}

void AttachedPoints::joinTo(OdDbObjectId whole, double reach) const {
  for (const Entry& entry : entries_) {
    if (entry.object != whole && entry.object.isResident()) continue;  // it wasn't joined
    const auto association = open<OdDbDimAssoc>(entry.association);
    const Ref* reference = association ? association->pointRef(entry.index) : nullptr;
    auto curve = open<OdDbCurve>(whole);
    if (!reference || !curve) continue;
    Ref moved = without(entry.containers, *reference);
    const bool isEnd = moved.osnapType() == Ref::kStart || moved.osnapType() == Ref::kEnd;
    // Joining may have extended or trimmed ends to a common corner. A point that was at an end may
    // follow it there, but no farther than `reach`.
    const OdGePoint3d point = isEnd && reach > 0 ? cornerNear(*curve, entry.point, reach) : entry.point;
    // Starts from an empty reference, keeping only the stored point, so that nothing of a former
    // crossing remains.
    const auto attachAs = [&](Ref::OsnapType type) {
      moved = Ref();
      moved.setPoint(reference->point()), moved.setOsnapType(type);
      attach(moved, *curve, point);
    };
    if (!moved.isCrossing()) {
      attach(moved, *curve, point);
    } else {
      const OdDbFullSubentPath path = placeOn(*curve, moved.osnapType(), point).path;
      entry.isCrossed ? moved.setIntIdPath(path) : moved.setIdPath(path);
      // Both have become one: there they meet in a corner.
      if (containersOf(moved.getIdPath(), whole) == 0 && containersOf(moved.getIntIdPath(), whole) == 0)
        attachAs(Ref::kEnd);
    }
    // The kept type may now give another place: where (0,0)-(5,0) and (5,0)-(9,0) become one line,
    // (5,0) is no end any more. Such a point holds on as a near point, while a centre is given up.
    if (!moved.isCrossing() && !isAt(moved, point, entry.radius)) {
      if (moved.osnapType() == Ref::kCen) {  // no such arc any more
        OdDbDimAssoc::detach(association->dimObjId(), entry.index);
        continue;
      }
      attachAs(Ref::kNear);
    }
    curve.close();
    store(entry, moved);
    open<OdDbDimAssoc>(entry.association, OdDb::kForWrite)->followGeometry();  // an end may have been led on
  }
  forget();
}

void AttachedPoints::explodeTo(const OdDbObjectIdArray& parts) const {
  for (const Entry& entry : entries_) {
    const auto association = open<OdDbDimAssoc>(entry.association);
    const Ref* reference = association ? association->pointRef(entry.index) : nullptr;
    if (!reference) continue;
    // Tries a single part and tells whether the reference was stored there. With `isAnyPoint` the
    // snap type may be given up for kNear.
    const auto attachTo = [&](OdDbObjectId id, bool isAnyPoint) {
      Ref moved = without(entry.containers, *reference);
      const auto part = open<OdDbEntity>(id);
      const auto* curve = castTo<OdDbCurve>(part.get());
      const bool isEnd = moved.osnapType() == Ref::kStart || moved.osnapType() == Ref::kEnd;
      OdGePoint3d nearest;
      if (moved.isCrossing()) {
        const bool isOn =
            curve && !curve->getClosestPointTo(entry.point, nearest) && nearest.isEqualTo(entry.point, same);
        if (!isOn) return false;
        const OdDbFullSubentPath path = placeOn(*curve, moved.osnapType(), entry.point).path;
        entry.isCrossed ? moved.setIntIdPath(path) : moved.setIdPath(path);
        return store(entry, moved), true;
      }
      const bool isElsewhere = isAnyPoint && id != entry.object;  // a drill was longer than its hole
      if (!curve && (entry.radius > 0 || (entry.rim > 0 && isElsewhere))) {
        moved.setIdPath({{id}, {}});
        const auto place = moved.nameRoundEdge(entry.point, entry.rim, isElsewhere ? entry.axis : OdGeVector3d());
        if (place) return store(entry, moved), bring(entry, *place), true;
        // A round dimension needs its circle; any other centre may still try the plain place on
        // the body below.
        if (entry.radius > 0) return false;
      }
      if (isAnyPoint && entry.radius > 0) return false;
      if (isAnyPoint) moved.setOsnapType(Ref::kNear);
      curve ? attach(moved, *curve, entry.point) : void(moved.setIdPath({{id}, {}}));
      // The type was changed because the point is no end of this part. Refusing it here leaves the
      // chance to a part that does end there.
      if (isEnd && !isAnyPoint && moved.osnapType() == Ref::kNear) return false;
      const bool isThere = curve ? isAt(moved, entry.point, entry.radius) : part && moved.isOnBodyAt(entry.point);
      return isThere && (store(entry, moved), true);
    };
    // The part with the segment's own number is tried first, so that at a corner shared by two
    // parts the right one wins.
    const bool isSegment = entry.segment >= 0 && entry.segment < parts.length();
    if (isSegment && attachTo(parts[entry.segment], false)) continue;
    const auto has = [&](bool isAnyPoint) {
      return std::ranges::any_of(parts, [&](OdDbObjectId id) { return attachTo(id, isAnyPoint); });
    };
    // A second round only if no part can keep the type; else a near point on an early part would
    // win over an exact match on a later one. If both rounds fail, the reference stays unchanged.
    if (!has(false)) has(true);
  }
  forget();
}

// Takes the annotation along when the round edge found has its centre elsewhere. `place` is in the
// object's space, so centre and radius pass through the containers: radius 3 at scale 2 is drawn
// as 6.
void AttachedPoints::bring(const Entry& entry, const OdDbOsnapPointRef::Place& place) const {
  if (place.point.isEqualTo(entry.point, same)) return;
  const OdGeMatrix3d toWorld = transformOf(entry.containers);
  OdGePoint3d center = toWorld * place.point;
  // Seen through a viewport, the annotation lies on the sheet, so the height left by the
  // projection is dropped.
  if (!entry.containers.isEmpty() && open<OdDbViewport>(entry.containers[0])) center.z = 0;
  const OdDbObjectId id = open<OdDbDimAssoc>(entry.association)->dimObjId();
  const auto annotation = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (auto* leader = castTo<OdDbLeader>(annotation.get())) leader->setVertexAt(0, center);
  if (!castTo<OdDbDimension>(annotation.get())) return;
  changeAtAllScales(*annotation, [&](OdDbEntity& look) {
    auto& dimension = static_cast<OdDbDimension&>(look);
    if (entry.radius > 0) return dimension.followCircle(center, place.radius * toWorld.scale());
    return dimension.followPoints({{entry.index, center}}, true, false), true;
  });
}

// Changes only the record, so it has to come before the call that attaches. `from` and `to` are in
// the object's own space; entries with a radius are centres and don't follow an end.
void AttachedPoints::moveEnd(const OdGePoint3d& from, const OdGePoint3d& to) {
  for (Entry& entry : entries_) {
    if (entry.radius <= 0 && entry.point.isEqualTo(from, same)) entry.point = to;
  }
}

void AttachedPoints::store(const Entry& entry, OdDbOsnapPointRef reference) const {
  changePaths(reference, [&](OdDbObjectIdArray& ids) {
    // without() may have left a path whole. If it still begins with the outermost container, a
    // second set in front would lead nowhere.
    const bool isWhole = !entry.containers.isEmpty() && ids.first() == entry.containers.first();
    if (!isWhole) ids.insert(ids.begin(), entry.containers.begin(), entry.containers.end());
  });
  open<OdDbDimAssoc>(entry.association, OdDb::kForWrite)->setPointRef(entry.index, &reference);
  // Nothing is changed here; this only walks both paths. Each named object needs the association
  // as a reactor, since add() finds attached points by reactors alone. For anything but a vertex,
  // `named` and `owner` are the same, and the second pass finds the reactor in place.
  changePaths(reference, [&](const OdDbObjectIdArray& ids) {
    for (OdDbObjectId named : ids) {
      const auto vertex = open<OdDbVertex>(named);  // of an old polyline, which hears of its neighbours
      const OdDbObjectId owner = vertex ? vertex->ownerId() : named;
      for (OdDbObjectId id : {named, owner}) {
        auto object = open<OdDbObject>(id, OdDb::kForWrite, kOpenOnLockedLayer);
        if (object && !object->hasPersistentReactor(entry.association)) object->addPersistentReactor(entry.association);
      }
    }
  });
}

// What no longer speaks of an object needn't hear of it.
void AttachedPoints::forget() const {
  // One association may refer to the object at several points, so all four references have to be
  // free of it, in either path. If the association itself is gone, the reactor goes as well.
  for (const Entry& entry : entries_) {
    const auto association = open<OdDbDimAssoc>(entry.association);
    const auto speaksOfIt = [&](int i) {
      const Ref* reference = association ? association->pointRef(i) : nullptr;
      return reference && (containersOf(reference->getIdPath(), entry.object) >= 0 ||
                           containersOf(reference->getIntIdPath(), entry.object) >= 0);
    };
    if (speaksOfIt(0) || speaksOfIt(1) || speaksOfIt(2) || speaksOfIt(3)) continue;
    auto object = open<OdDbEntity>(entry.object, OdDb::kForWrite);
    if (object) object->removePersistentReactor(entry.association);
  }
}

// For those that this folder builds on.
[[maybe_unused]] static const bool isInstalled = [] {
  // The points are recorded and led on in one step, so the caller must still have the object with
  // its old geometry when the parts exist.
  leadAttachedTo = [](OdDbObjectId object, const OdDbObjectIdArray& parts) { AttachedPoints(object).explodeTo(parts); };
  return true;
}();

OdResult convertToLightweightAttached(OdDbObjectId polyline2d) {
  OdDbObjectIdArray vertices;
  std::vector<OdDbObjectId> reactors;
  // Vertices and reactors are read before the conversion, because a lightweight polyline has no
  // vertex objects that could be asked afterwards.
  if (const auto polyline = open<OdDb2dPolyline>(polyline2d))
    vertices = vertexIdsOf(*polyline), reactors = polyline->persistentReactors();
  const OdResult result = convertToLightweight(polyline2d);
  if (result != eOk) return result;
  const auto nameSegment = [&](OdDbFullSubentPath path) {
    const auto at = path.objectIds.isEmpty() ? vertices.end() : std::ranges::find(vertices, path.objectIds.last());
    if (at == vertices.end()) return path;
    // {insert, third vertex} becomes {insert, polyline} with edge 3. If the path already named the
    // polyline before the vertex, it isn't added again.
    path.objectIds.removeAt(path.objectIds.size() - 1);
    if (!path.objectIds.contains(polyline2d)) path.objectIds.append(polyline2d);
    path.subentId = {OdDb::kEdgeSubentType, int(at - vertices.begin()) + 1};
    return path;
  };
  for (OdDbObjectId id : reactors) {
    const auto association = open<OdDbDimAssoc>(id, OdDb::kForWrite);
    for (int i = 0; association && i < references; ++i) {
      if (!association->pointRef(i)) continue;
      Ref reference = *association->pointRef(i);
      const OdDbFullSubentPath path = nameSegment(reference.getIdPath()), other = nameSegment(reference.getIntIdPath());
      // Comparing the ids is enough, as nameSegment() changes the edge only together with them.
      // References that name no vertex are not written.
      if (path.objectIds == reference.getIdPath().objectIds && other.objectIds == reference.getIntIdPath().objectIds)
        continue;
      reference.setIdPath(path), reference.setIntIdPath(other);
      association->setPointRef(i, &reference);
    }
  }
  return eOk;
}
