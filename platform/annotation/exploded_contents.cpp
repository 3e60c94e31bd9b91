#include "annotation/dimension.h"
#include "annotation/dimension_association.h"
#include "annotation/dimension_breaks.h"
#include "annotation/reattach.h"
#include "blocks/block_reference.h"
#include "blocks/upcalls.h"
#include "database/block_record.h"
#include "database/id_set.h"
#include "entities/vertex.h"

// Vertices of old polylines are objects of their own, which may follow the polyline in a path.
static void leadToVertex(OdDbObjectId& vertex, OdDbObjectId polyline, OdDbObjectId copy) {
  const auto from = open<OdDbEntity>(polyline), to = open<OdDbEntity>(copy);
  if (!from || !to) return;
  const OdDbObjectIdArray now = vertexIdsOf(*to);
  const int at = vertexIdsOf(*from).find(vertex);
  if (at >= 0 && at < now.length()) vertex = now[size_t(at)];
}

// Removes the exploded reference from a path. Returns false if the path doesn't contain it, or
// the object wasn't copied.
static bool leadOut(OdDbFullSubentPath& path, OdDbObjectId reference, const ExplodedContents& copies) {
  OdDbObjectIdArray& ids = path.objectIds;
  const int at = ids.find(reference);
  if (at < 0 || at + 1 >= ids.length() || !copies.contains(ids[size_t(at) + 1])) return false;
  ids.removeAt(size_t(at));
  for (size_t i = size_t(at); i < ids.size(); ++i)  // vertices and parts of dimensions were copied as well
    if (const auto copy = copies.find(ids[i]); copy != copies.end()) ids[i] = copy->second;
  return true;
}

static void attach(OdDbObjectId follower, const OdDbObjectIdArray& objects) {
  for (OdDbObjectId id : objects) {
    auto object = open<OdDbObject>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (object && !object->hasPersistentReactor(follower)) object->addPersistentReactor(follower);
  }
}

static void leadOut(OdDbDimAssoc& association, OdDbObjectId reference, const ExplodedContents& copies) {
  for (int i = 0; i < 4; ++i) {
    if (!association.pointRef(i)) continue;
    OdDbOsnapPointRef point = *association.pointRef(i);
    OdDbFullSubentPath path = point.getIdPath(), crossed = point.getIntIdPath();
    const bool isPathNew = leadOut(path, reference, copies), isCrossedNew = leadOut(crossed, reference, copies);
    if (!isPathNew && !isCrossedNew) continue;
    if (isPathNew) {
      point.setIdPath(path);
      attach(association.objectId(), path.objectIds);
    }
    if (isCrossedNew) {
      point.setIntIdPath(crossed);
      attach(association.objectId(), crossed.objectIds);
    }
    association.setPointRef(i, &point);
  }
}

static bool leadIn(OdDbFullSubentPath& path, OdDbObjectId reference, const ExplodedContents& copies) {
  OdDbObjectIdArray& ids = path.objectIds;
  const auto at = std::ranges::find_if(ids, [&](OdDbObjectId id) { return copies.contains(id); });
  if (at == ids.end()) return false;
  const auto [source, copy] = *copies.find(*at);
  const size_t place = size_t(at - ids.begin());
  if (place + 1 < ids.size()) leadToVertex(ids.last(), source, copy);
  ids[place] = copy;
  ids.insertAt(place, reference);
  return true;
}

static void leadIn(OdDbDimAssoc& association, OdDbObjectId reference, const ExplodedContents& copies) {
  if (copies.contains(association.dimObjId())) return;
  const OdGeMatrix3d toWorld = open<OdDbBlockReference>(reference)->blockTransform();
  const bool isTurned = !toWorld.isEqualTo(OdGeMatrix3d::translation(toWorld.translation()));
  // Angles on circles would be different within a rotated block.
  const auto isAngle = [&](int i) {
    const OdDbOsnapPointRef* point = association.pointRef(i);
    return point && (point->osnapType() == OdDbOsnapPointRef::kQuad || point->osnapType() == OdDbOsnapPointRef::kNear);
  };
  if (isTurned && (isAngle(0) || isAngle(1) || isAngle(2) || isAngle(3))) return;
  for (int i = 0; i < 4; ++i) {
    if (!association.pointRef(i)) continue;
    OdDbOsnapPointRef point = *association.pointRef(i);
    OdDbFullSubentPath path = point.getIdPath(), crossed = point.getIntIdPath();
    const bool isPathNew = leadIn(path, reference, copies), isCrossedNew = leadIn(crossed, reference, copies);
    if (isPathNew) {
      point.setIdPath(path);
      attach(association.objectId(), path.objectIds);
    }
    if (isCrossedNew) {
      point.setIntIdPath(crossed);
      attach(association.objectId(), crossed.objectIds);
    }
    if (isPathNew || isCrossedNew) association.setPointRef(i, &point);
  }
}

static void leadOut(OdDbBreakData& breaks, OdDbObjectId reference, const ExplodedContents& copies) {
  for (size_t i = 0; i < breaks.getBreakPointRefs().size(); ++i) {
    OdDbBreakPointRef crossing = breaks.getBreakPointRefs()[i];
    OdDbFullSubentPath path = crossing.breakPointId();
    if (!leadOut(path, reference, copies)) continue;
    crossing.setBreakPointId(path);
    attach(breaks.objectId(), path.objectIds);
    breaks.setBreakPointRef(i, crossing);
  }
}

void reattachToExplodedCopies(OdDbObjectId reference, const ExplodedContents& copies) {
  const OdDbObjectIdArray followers =
      reference ? open<OdDbObject>(reference)->persistentReactors() : OdDbObjectIdArray();
  for (OdDbObjectId id : followers) {
    if (auto association = open<OdDbDimAssoc>(id, OdDb::kForWrite)) leadOut(*association, reference, copies);
    if (auto breaks = open<OdDbBreakData>(id, OdDb::kForWrite)) leadOut(*breaks, reference, copies);
  }
}

void reattachToBlockCopies(OdDbObjectId reference, const ExplodedContents& copies) {
  IdSet followers;
  for (const auto& [source, copy] : copies)
    if (const auto object = open<OdDbObject>(source))
      for (OdDbObjectId id : OdDbDimAssoc::followersOf(*object)) followers.add(id);
  for (OdDbObjectId id : followers.all())
    if (auto association = open<OdDbDimAssoc>(id, OdDb::kForWrite)) leadIn(*association, reference, copies);
}
