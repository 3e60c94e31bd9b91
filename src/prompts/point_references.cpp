#include "prompts/point_references.h"

#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "blocks/layer_visibility.h"
#include "database/block_record.h"
#include "editor/snap.h"
#include "entities/curve.h"
#include "entities/viewport.h"
#include "geometry/tolerances.h"

using Ref = OdDbOsnapPointRef;

OdDbOsnapPointRef pointRefOf(const DimAssocPointRef& record) {
  Ref reference;
  reference.setIdPath(record.path);
  reference.setOsnapType(record.osnapType);
  reference.setXrefHandles(record.xrefHandles);
  reference.setNearPointParam(record.nearPointParam);
  if (!record.otherPath.objectIds.isEmpty()) {
    reference.setIntIdPath(record.otherPath);
    reference.setXrefIntHandles(record.otherXrefHandles);
  }
  return reference;
}

DimAssocPointRef recordOf(const Ref& reference, int index, const OdGePoint3d& point) {
  return {reference.osnapType(),
          reference.getIdPath(),
          reference.getIntIdPath(),
          reference.xrefHandles(),
          reference.xrefIntHandles(),
          reference.nearPointParam(),
          point,
          index};
}

bool reproducesPoint(const Ref& reference, const DimAssocPointRef& record, const OdGePoint3d* from) {
  OdGePoint3d there = record.point;
  if (open<OdDbViewport>(record.path.objectIds[0])) there.z = 0;  // the point is on the sheet
  Ref::Place place;
  // An apparent intersection (at different heights) can't be found again.
  if (!reference.find(there, place, from, from)) return !reference.isCrossing();
  return isSamePlace(place.point, there);
}

static void nameAt(const OdDbEntity& object, const PointInBlock& point, DimAssocPointRef& record) {
  Ref reference = pointRefOf(record);
  reference.nameAt(object, point);
  record.osnapType = reference.osnapType();
  record.nearPointParam = reference.nearPointParam();
  record.path = reference.getIdPath();
}

// An object in a block, with its transform to WCS.
struct Nested {
  OdDbObjectIdArray path;
  OdGeMatrix3d toWorld;
};

static bool hasSnap(const OdDbEntity& object, Snap snap, const PointInBlock& point) {
  const bool isDefinite = snap == Snap::kEnd || snap == Snap::kMiddle || snap == Snap::kCenter || snap == Snap::kNode ||
                          snap == Snap::kQuadrant || snap == Snap::kInsertion;
  const auto* curve = castTo<OdDbCurve>(&object);
  OdGePoint3d closest;
  if (curve && !isDefinite) return curve->getClosestPointTo(point, closest) == eOk && point.isAt(closest);
  OdGePoint3dArray points;
  object.getOsnapPoints(OdDb::OsnapMode(int(snap)), 0, point, point, {}, points);
  return std::ranges::any_of(points, [&](const OdGePoint3d& p) { return point.isAt(p); });
}

// Searches nested blocks recursively. If several objects have the point, returns the first.
static std::optional<Nested> ownerWithin(const Nested& insert, Snap snap, const OdGePoint3d& point) {
  const auto reference = open<OdDbBlockReference>(insert.path.last());
  if (!reference) return {};
  const OdGeMatrix3d toWorld = insert.toWorld * reference->blockTransform();
  const PointInBlock inBlock(point, toWorld.inverse());
  const LayerVisibility seen(*reference);
  std::optional<Nested> owner;
  const auto look = [&](const OdDbEntity& object) {
    if (owner || object.visibility() == OdDb::kInvisible || !LayerVisibility::show(object)) return;
    Nested inner{insert.path, toWorld};
    inner.path.append(object.objectId());
    if (castTo<OdDbBlockReference>(&object)) {
      owner = ownerWithin(inner, snap, point);
    } else if (hasSnap(object, snap, inBlock) && isAssociablePath(inner.path)) {
      owner = std::move(inner);
    }
  };
  if (snap == Snap::kCenter)  // the centre may be far from its arc, so all objects must be checked
    forEachInBlock(reference->blockTableRecord(), look);
  else
    forEachInBlockAt(reference->blockTableRecord(), inBlock, look);
  return owner;
}

// The insertion point of a block can be anywhere: finds the block reference in the path that has it.
static void nameInsertion(OsnapPointRef& snap) {
  OdDbObjectIdArray& path = snap.paths[0];
  OdGeMatrix3d& toWorld = snap.transforms[0];
  while (path.length() > 1 &&
         !hasSnap(*open<OdDbEntity>(path.last()), Snap::kInsertion, {snap.point, toWorld.inverse()})) {
    path.pop_back();
    if (const auto insert = open<OdDbBlockReference>(path.last()))
      toWorld = toWorld * insert->blockTransform().inverse();
  }
}

// For block references, snap points come from all objects inside, but the path contains the object under the cursor.
// Replaces it by the object that the point belongs to.
static void nameOwner(OsnapPointRef& snap) {
  const OdDbObjectIdArray& path = snap.paths[0];
  const auto named = open<OdDbEntity>(path.last());
  if (path.length() < 2 || !named || castTo<OdDbViewport>(open<OdDbEntity>(path[path.length() - 2]).get())) return;
  if (isAssociablePath(path) && hasSnap(*named, snap.snap, {snap.point, snap.transforms[0].inverse()})) return;
  if (snap.snap == Snap::kInsertion) return nameInsertion(snap);
  Nested insert{{path[0]}, {}};
  std::optional<LayerVisibility::Through> there;
  if (const auto viewport = open<OdDbViewport>(path[0])) {
    there.emplace(path[0]);
    insert.path.append(path[1]);
    insert.toWorld = viewport->modelToPaper();
  }
  const auto owner = ownerWithin(insert, snap.snap, snap.point);
  if (!owner) return;
  snap.paths[0] = owner->path;
  snap.transforms[0] = owner->toWorld;
  snap.markers[0] = 0;
}

// For an intersection of two objects in the same block, the snap contains only one of them; adds the other.
static void addCrossedInBlock(OsnapPointRef& snap) {
  const auto object = open<OdDbEntity>(snap.paths[0].last());
  const PointInBlock point(snap.point, snap.transforms[0].inverse());
  OdDbObjectIdArray crossed;
  const LayerVisibility::Through there(open<OdDbViewport>(snap.paths[0][0]) ? snap.paths[0][0] : OdDbObjectId());
  std::optional<LayerVisibility> seen;
  if (const auto around = open<OdDbBlockReference>(snap.paths[0][snap.paths[0].length() - 2])) seen.emplace(*around);
  const auto visit = [&](const OdDbEntity& other) {
    OdGePoint3dArray points;
    if (!crossed.isEmpty() || other.objectId() == object->objectId() || !isAssociableEntity(other) ||
        !LayerVisibility::show(other))
      return;
    object->intersectWith(&other, OdDb::kOnBothOperands, points);
    if (std::ranges::any_of(points, [&](const OdGePoint3d& p) { return point.isAt(p); }))
      crossed.append(other.objectId());
  };
  forEachInBlockAt(object->ownerId(), point, visit);
  if (crossed.isEmpty()) return;
  OdDbObjectIdArray path = snap.paths[0];
  path.last() = crossed[0];
  snap.paths.append(path);
  snap.markers.append(0);
  snap.transforms.append(OdGeMatrix3d(snap.transforms[0]));
}

bool recordPickedPointRef(DimAssocPointRefs& references, int index) {
  OsnapPointRef snap;
  if (!kvedOsnapPointRef(snap) || snap.paths.isEmpty() || snap.snap == Snap::kGeometricCenter) return false;
  if (snap.paths.length() == 1) nameOwner(snap);
  if (!std::ranges::all_of(snap.paths, isAssociablePath)) return false;
  const bool isCrossing = snap.snap == Snap::kIntersection || snap.snap == Snap::kApparent;
  if (isCrossing && snap.paths.length() == 1 && snap.paths[0].length() > 1) addCrossedInBlock(snap);
  DimAssocPointRef reference;
  reference.osnapType = Ref::OsnapType(int(snap.snap));
  reference.index = index;
  reference.point = snap.point;
  reference.path = {snap.paths[0], {OdDb::kEdgeSubentType, int(std::max<int64_t>(snap.markers[0], 0))}};
  nameAt(*open<OdDbEntity>(snap.paths[0].last()), {snap.point, snap.transforms[0].inverse()}, reference);
  splitXrefIdPath(reference.path.objectIds, reference.xrefHandles);
  if (isCrossing && snap.paths.length() == 2) {
    DimAssocPointRef other;
    other.path = {snap.paths[1], {OdDb::kEdgeSubentType, int(std::max<int64_t>(snap.markers[1], 0))}};
    nameAt(*open<OdDbEntity>(snap.paths[1].last()), {snap.point, snap.transforms[1].inverse()}, other);
    reference.otherPath = other.path;
    splitXrefIdPath(reference.otherPath.objectIds, reference.otherXrefHandles);
  }
  // Some container objects can't be resolved correctly. Discard the reference, since the dimension would jump later.
  const Ref made = pointRefOf(reference);
  if (!made.isFoot() && !reproducesPoint(made, reference)) return false;
  references.append(std::move(reference));
  return true;
}

bool makeEntityPointRefs(DimAssocPointRefs& references, const lmutads::PickedGeometry& picked, const OdGePoint3d& point,
                         Ref::OsnapType type, int index) {
  if (!isAssociablePath(picked.path)) return false;
  const auto object = open<OdDbEntity>(picked.path.last());
  DimAssocPointRef reference;
  reference.osnapType = type;
  reference.index = index;
  reference.point = point;
  reference.path = {picked.path, {OdDb::kEdgeSubentType, int(std::max<int64_t>(picked.marker, 0))}};
  nameAt(*object, {point, picked.toWorld.inverse()}, reference);
  splitXrefIdPath(reference.path.objectIds, reference.xrefHandles);
  references.append(std::move(reference));
  return true;
}
