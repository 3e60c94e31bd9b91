#include "prompts/point_references.h"

#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "blocks/seen_layers.h"
#include "database/block_record.h"
#include "editor/snap.h"
#include "entities/curve.h"
#include "entities/viewport.h"
#include "geometry/same_place.h"

using Ref = OdDbOsnapPointRef;

template <class Polyline>
void addVertex(const OdDbCurve& curve, int segment, DimAssocPointRef& reference) {
  const auto* polyline = castTo<Polyline>(&curve);
  if (!polyline) return;
  const auto vertices = polyline->vertices();
  if (segment < vertices.length()) reference.path.objectIds.append(vertices[segment]->objectId());
}

// Shortcut for an endpoint of a known segment; avoids a search along the whole polyline.
bool referToSegmentEnd(const OdDbPolyline& polyline, const OdGePoint3d& point, DimAssocPointRef& reference) {
  const int segment = reference.path.subentId.index - 1, count = polyline.numVerts();
  const bool isEnd = reference.osnapType == Ref::kEnd || reference.osnapType == Ref::kStart;
  if (!isEnd || segment < 0 || segment >= count) return false;
  OdGePoint3d start, end;
  double bulge = 0;
  polyline.getPointAt(segment, start), polyline.getPointAt((segment + 1) % count, end);
  polyline.getBulgeAt(segment, bulge);
  const bool isAtStart = point.isEqualTo(start);
  if (bulge != 0 || (!isAtStart && !point.isEqualTo(end))) return false;
  reference.nearPointParam = isAtStart ? 0 : 1;
  reference.osnapType = isAtStart ? Ref::kStart : Ref::kEnd;
  return true;
}

// Index of the arc segment with this centre, preferring the picked one; -1 if there is none. The nearest segment may be
// a different one.
int arcAround(const OdGeCompositeCurve3d& chain, const PointInBlock& center, int picked) {
  const auto hasCenter = [&](int i) {
    const auto* arc = i >= 0 && i < chain.numPieces() ? dynamic_cast<const OdGeCircArc3d*>(&chain.piece(i)) : nullptr;
    return arc && center.isAt(arc->center());
  };
  if (hasCenter(picked)) return picked;
  for (int i = 0; i < chain.numPieces(); ++i)
    if (hasCenter(i)) return i;
  return -1;
}

// Refers to the segment of a polyline by its index, or by its start vertex. The parameter is 0 to 1 for lines, or the
// angle from the start for arcs.
void referToSegment(const OdDbCurve& curve, const PointInBlock& point, DimAssocPointRef& reference) {
  const auto* light = castTo<OdDbPolyline>(&curve);
  if (light && referToSegmentEnd(*light, point, reference)) return;
  const double tolerance = 1e-6;
  double param = 0, last = 0;
  OdGePoint3d closest;
  if (curve.getClosestPointTo(point, closest) || curve.getParamAtPoint(closest, param)) return;
  curve.getEndParam(last);
  const int count = std::max(1, int(std::lround(last)));
  int segment = reference.path.subentId.index - 1;
  if (segment == count - 1 && param < tolerance && curve.isClosed()) param = last;
  if (segment < 0 || segment >= count || param < segment - tolerance || param > segment + 1 + tolerance) {
    segment = std::clamp(int(param + tolerance), 0, count - 1);
  }
  const auto shape = curve.getGeCurve();
  const auto* chain = dynamic_cast<const OdGeCompositeCurve3d*>(shape.get());
  if (chain && reference.osnapType == Ref::kCen) {
    if (const int arc = arcAround(*chain, point, reference.path.subentId.index - 1); arc >= 0) segment = arc;
  }
  const double along = std::clamp(param - segment, 0.0, 1.0);
  reference.nearPointParam = along;
  bool isClockwise = false;
  if (chain && segment < chain->numPieces()) {
    const OdGeCurve3dPtr piece = chain->piece(segment).copy();
    if (const auto* arc = dynamic_cast<const OdGeCircArc3d*>(piece.get())) {
      const OdGeVector3d normal = curve.normal();
      const OdGePoint3d start = piece->evalPoint(piece->getInterval().lowerBound());
      isClockwise = arc->normal().dotProduct(normal) < 0;
      reference.nearPointParam = (start - arc->center()).angleTo(closest - arc->center(), normal);
    }
  }
  if (reference.osnapType == Ref::kEnd || reference.osnapType == Ref::kStart) {
    reference.osnapType = (along < 0.5) != isClockwise ? Ref::kStart : Ref::kEnd;
  }
  reference.path.subentId = {OdDb::kEdgeSubentType, segment + 1};
  addVertex<OdDb2dPolyline>(curve, segment, reference);
  addVertex<OdDb3dPolyline>(curve, segment, reference);
}

}  // namespace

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

bool leadsBack(const Ref& reference, const DimAssocPointRef& record, const OdGePoint3d* from) {
  OdGePoint3d there = record.point;
  if (open<OdDbViewport>(record.path.objectIds[0])) there.z = 0;  // the point is on the sheet
  Ref::Place place;
  // An apparent intersection (at different heights) can't be found again.
  if (!reference.find(there, place, from, from)) return !reference.isCrossing();
  return isSamePlace(place.point, there);
}

// Describes the position of the point on the object, which is the last one in the path: segment, parameter, or which
// end.
static void referTo(const OdDbEntity& object, const PointInBlock& point, DimAssocPointRef& reference) {
  const auto* curve = castTo<OdDbCurve>(&object);
  if (!curve) return;
  if (castTo<OdDbPolyline>(curve) || castTo<OdDb2dPolyline>(curve) || castTo<OdDb3dPolyline>(curve)) {
    return referToSegment(*curve, point, reference);
  }
  OdGePoint3d closest, start, end;
  if (curve->getClosestPointTo(point, closest) || curve->getParamAtPoint(closest, reference.nearPointParam)) return;
  const auto shape = curve->getGeCurve();
  if (double last = 0; shape && shape->type() == OdGeType::lineSeg && !curve->getEndParam(last) && last != 0) {
    reference.nearPointParam /= last;
  }
  const bool isEnd = reference.osnapType == Ref::kEnd || reference.osnapType == Ref::kStart;
  if (isEnd && !curve->getStartPoint(start) && !curve->getEndPoint(end)) {
    const bool isAtStart = point.distanceTo(start) <= point.distanceTo(end);
    reference.osnapType = isAtStart ? Ref::kStart : Ref::kEnd;
    // The endpoint belongs to something else, e.g. an arrowhead of a dimension.
    if (!point.isAt(isAtStart ? start : end)) reference.osnapType = Ref::kNear;
  }
}

// An object in a block, with its transform to WCS.
struct Nested {
  OdDbObjectIdArray path;
  OdGeMatrix3d toWorld;
};

static bool hasSnap(const OdDbEntity& object, Snap snap, const PointInBlock& point) {
  const bool isDefinite = snap == Snap::kEnd || snap == Snap::kMiddle || snap == Snap::kCenter || snap == Snap::kNode ||
                          snap == Snap::kQuadrant;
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
  const SeenLayers seen(*reference);
  std::optional<Nested> owner;
  const auto look = [&](const OdDbEntity& object) {
    if (owner || object.visibility() == OdDb::kInvisible || !SeenLayers::show(object)) return;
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
  std::optional<SeenLayers::Through> there;
  if (const auto viewport = open<OdDbViewport>(path[0])) {
    there.emplace(path[0]);
    insert.path.append(path[1]);
    insert.toWorld = viewport->modelToPaper();
  }
  const auto owner = ownerWithin(insert, snap.snap, snap.point);
  if (!owner) return;
  snap.paths[0] = owner->path, snap.transforms[0] = owner->toWorld, snap.markers[0] = 0;
}

// For an intersection of two objects in the same block, the snap contains only one of them; adds the other.
static void addCrossedInBlock(OsnapPointRef& snap) {
  const auto object = open<OdDbEntity>(snap.paths[0].last());
  const PointInBlock point(snap.point, snap.transforms[0].inverse());
  OdDbObjectIdArray crossed;
  const SeenLayers::Through there(open<OdDbViewport>(snap.paths[0][0]) ? snap.paths[0][0] : OdDbObjectId());
  std::optional<SeenLayers> seen;
  if (const auto around = open<OdDbBlockReference>(snap.paths[0][snap.paths[0].length() - 2])) seen.emplace(*around);
  const auto visit = [&](const OdDbEntity& other) {
    OdGePoint3dArray points;
    if (!crossed.isEmpty() || other.objectId() == object->objectId() || !isAssociableEntity(other) ||
        !SeenLayers::show(other))
      return;
    object->intersectWith(&other, OdDb::kOnBothOperands, points);
    if (std::ranges::any_of(points, [&](const OdGePoint3d& p) { return point.isAt(p); }))
      crossed.append(other.objectId());
  };
  forEachInBlockAt(object->ownerId(), point, visit);
  if (crossed.isEmpty()) return;
  OdDbObjectIdArray path = snap.paths[0];
  path.last() = crossed[0];
  snap.paths.append(path), snap.markers.append(0), snap.transforms.append(OdGeMatrix3d(snap.transforms[0]));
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
  if (!made.isFoot() && !leadsBack(made, reference)) return false;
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
