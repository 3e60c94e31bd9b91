// Where a snapped point lies now.
#include "annotation/dimension_association.h"
#include "annotation/nested_entity.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/external_references.h"
#include "entities/circle.h"
#include "entities/curve.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/segmented_curve.h"
#include "entities/viewport.h"
#include "geometry/arc3d.h"
#include "geometry/composite3d.h"

namespace {

using Ref = OdDbOsnapPointRef;

// The object at the end of a path and the segment of a polyline: as they lie in the world, or in coordinates of their
// own.
struct Target {
  std::unique_ptr<OdDbEntity> entity;
  OdGeCurve3dPtr segment;  // null: the whole object
  OdGeMatrix3d toWorld;
  std::unique_ptr<OdDbEntity> entityBefore;  // the command; null: it hasn't changed
  OdGeMatrix3d toWorldBefore;
};

struct Nested {
  OdDbObjectId id;
  OdGeMatrix3d toWorld, toWorldBefore;
  OdDbDatabase* file = nullptr;  // that the last handle belongs to
};

Opened<OdDbBlockTableRecord> blockOf(OdDbObjectId insert) {
  const auto reference = open<OdDbBlockReference>(insert);
  return open<OdDbBlockTableRecord>(reference ? reference->blockTableRecord() : OdDbObjectId());
}
bool isReference(OdDbObjectId insert) {
  const auto block = blockOf(insert);
  return block && block->isFromExternalReference();
}

Nested atEndOf(OdDbObjectIdArray ids, const OdArray<OdDbHandle>& handles) {
  if (ids.isEmpty() || !std::ranges::all_of(ids, &OdDbObjectId::isResident)) return {};
  Nested nested;
  const OdDbDatabase& drawing = *ids[0].database();
  for (OdDbHandle handle : handles) {
    const bool isOtherFile = isReference(ids.last());
    if (isOtherFile || !nested.file) nested.file = fileShownBy(ids.last(), drawing);
    const OdDbObjectId id = nested.file ? nested.file->getOdDbObjectId(handle) : OdDbObjectId();
    if (!id.isResident()) return {{}, {}, {}, nested.file};
    ids.append(id);
  }
  nested.id = ids.last();
  for (size_t i = 0; i + 1 < ids.size(); ++i) {
    if (auto container = open<OdDbBlockReference>(ids[i])) {
      const auto* before = castTo<OdDbBlockReference>(objectBeforeCommand(ids[i]));
      nested.toWorld = nested.toWorld * container->blockTransform();
      nested.toWorldBefore = nested.toWorldBefore * (before ? *before : *container).blockTransform();
    }
    if (auto viewport = open<OdDbViewport>(ids[i])) {
      const auto* before = castTo<OdDbViewport>(objectBeforeCommand(ids[i]));
      nested.toWorld = nested.toWorld * viewport->modelToPaper();
      nested.toWorldBefore = nested.toWorldBefore * (before ? *before : *viewport).modelToPaper();
    }
  }
  return nested;
}

std::unique_ptr<OdDbEntity> copyOf(OdDbObjectId id, const OdGeMatrix3d& matrix) {
  auto entity = open<OdDbEntity>(id);
  std::unique_ptr<OdDbEntity> copy;
  return entity && entity->getTransformedCopy(matrix, copy) == eOk ? std::move(copy) : nullptr;
}

template <class Polyline>
int indexOfVertex(const Polyline& polyline, OdDbObjectId vertex) {
  int index = 0;
  for (const auto* other : polyline.vertices()) {
    if (other->objectId() == vertex) return index;
    ++index;
  }
  return -1;
}

Target targetOf(const OdDbFullSubentPath& path, const OdArray<OdDbHandle>& handles, bool inWorld = true) {
  int segment = path.subentId.index - 1;
  Nested nested = atEndOf(path.objectIds, handles);
  if (auto vertex = open<OdDbVertex>(nested.id)) {
    auto polyline = open<OdDbEntity>(vertex->ownerId());
    if (auto* flat = castTo<OdDb2dPolyline>(polyline.get())) segment = indexOfVertex(*flat, nested.id);
    if (auto* free = castTo<OdDb3dPolyline>(polyline.get())) segment = indexOfVertex(*free, nested.id);
    nested.id = vertex->ownerId();
  }
  Target target{copyOf(nested.id, inWorld ? nested.toWorld : OdGeMatrix3d()), nullptr, {}, nullptr, {}};
  if (!inWorld) target.toWorld = nested.toWorld, target.toWorldBefore = nested.toWorldBefore;
  if (const auto* before = castTo<OdDbEntity>(objectBeforeCommand(nested.id))) target.entityBefore = cloneOf(*before);
  auto* curve = castTo<OdDbCurve>(target.entity.get());
  const OdGeCurve3dPtr shape = curve && segment >= 0 ? curve->getGeCurve() : nullptr;
  if (auto* chain = dynamic_cast<const OdGeCompositeCurve3d*>(shape.get())) {
    if (chain->numPieces()) target.segment = chain->piece(std::min(segment, chain->numPieces() - 1)).copy();
  } else if (shape && shape->type() == OdGeType::polyline) {
    target.segment = shape->trimmed(segment, segment + 1);
  }
  return target;
}

bool nearestOf(const OdGePoint3dArray& points, const OdGePoint3d& before, OdGePoint3d& nearest) {
  const auto at = std::min_element(points.begin(), points.end(), [&](const OdGePoint3d& a, const OdGePoint3d& b) {
    return a.distanceTo(before) < b.distanceTo(before);
  });
  if (at == points.end()) return false;
  nearest = *at;
  return true;
}

bool onSegment(const OdGeCurve3d& segment, const OdGeVector3d& normal, Ref::OsnapType type, double param,
               Ref::Place& place) {
  const OdGeInterval range = segment.getInterval();
  const auto* arc = dynamic_cast<const OdGeCircArc3d*>(&segment);
  const OdGePoint3d start = segment.evalPoint(range.lowerBound()), end = segment.evalPoint(range.upperBound());
  // Clockwise arcs are stored with their ends exchanged.
  const bool isExchanged = arc && arc->normal().dotProduct(normal) < 0;
  switch (type) {
    case Ref::kStart:
      return place.point = isExchanged ? end : start, true;
    case Ref::kEnd:
      return place.point = isExchanged ? start : end, true;
    case Ref::kMid:
      return place.point = segment.evalPoint((range.lowerBound() + range.upperBound()) / 2), true;
    case Ref::kCen:
      if (arc) place = {arc->center(), arc->radius()};
      return arc != nullptr;
    case Ref::kQuad:
    case Ref::kNear:
      place.point = arc ? arc->center() + (start - arc->center()).rotateBy(param, normal) : lerp(start, end, param);
      return true;
    default:
      return false;
  }
}

bool onCurve(const OdDbCurve& curve, Ref::OsnapType type, double param, Ref::Place& place) {
  double first = 0, last = 0, length = 0;
  curve.getStartParam(first), curve.getEndParam(last);
  const auto shape = curve.getGeCurve();
  const auto* arc = dynamic_cast<const OdGeCircArc3d*>(shape.get());
  switch (type) {
    case Ref::kStart:
      return curve.getStartPoint(place.point) == eOk;
    case Ref::kEnd:
      return curve.getEndPoint(place.point) == eOk;
    case Ref::kMid:
      curve.getDistAtParam(last, length);
      return curve.getPointAtDist(length / 2, place.point) == eOk;
    case Ref::kCen:
      if (arc) place = {arc->center(), arc->radius()};
      return arc != nullptr;
    case Ref::kQuad:
    case Ref::kNear:
      if (arc) return place.point = arc->evalPoint(param), true;
      if (shape && shape->type() == OdGeType::lineSeg) param *= last;  // stored as a part of the whole
      return curve.getPointAtParam(std::clamp(param, first, last), place.point) == eOk;
    default:
      return false;
  }
}

// A polyline is referred to by its segments, and a circle has no ends.
bool canHave(Ref::OsnapType type, const Target& target) {
  const bool isEnd = type == Ref::kStart || type == Ref::kEnd || type == Ref::kMid;
  if (castTo<OdDbCircle>(target.entity.get())) return !isEnd;
  return target.segment || !isEnd || !dynamic_cast<const SegmentedCurve*>(target.entity.get());
}

OdDb::OsnapMode snapModeOf(Ref::OsnapType type) {
  return type == Ref::kInt || type == Ref::kApint ? OdDb::kSnapIntersection : OdDb::OsnapMode(type);
}

}  // namespace

std::unique_ptr<OdDbEntity> entityInWorld(OdDbObjectIdArray ids, const OdArray<OdDbHandle>& handles) {
  const Nested nested = atEndOf(std::move(ids), handles);
  return copyOf(nested.id, nested.toWorld);
}

OdDbDatabase* fileShownBy(OdDbObjectId insert, const OdDbDatabase& drawing) {
  const auto block = blockOf(insert);
  OdDbDatabase* file = block ? block->xrefDatabase() : nullptr;
  if (!file || block->database() == &drawing) return file;
  // The drawing may have loaded it anew since the reference around it was loaded.
  const auto here = open<OdDbBlockTableRecord>(drawing.getBlockTable()->getAt(block->getName()));
  OdDbDatabase* newer = here ? here->xrefDatabase() : nullptr;
  return newer && newer->getFilename() == file->getFilename() ? newer : file;
}

void splitXrefIdPath(OdDbObjectIdArray& ids, OdArray<OdDbHandle>& handles) {
  const auto outer = std::ranges::find_if(ids, isReference);
  while (outer != ids.end() && &ids.last() != &*outer) {
    handles.insertAt(0, originalHandle(ids.last()));
    ids.removeAt(ids.length() - 1);
  }
}

OdResult OdDbOsnapPointRef::setIdPath(const OdDbFullSubentPath& path) {
  if (path.objectIds.isEmpty()) return eInvalidInput;
  path_ = path;
  return eOk;
}
OdResult OdDbOsnapPointRef::setIntIdPath(const OdDbFullSubentPath& path) {
  if (path.objectIds.isEmpty()) return eInvalidInput;
  otherPath_ = path;
  return eOk;
}

const OdDbDatabase* OdDbOsnapPointRef::file() const { return atEndOf(path_.objectIds, handles_).file; }

bool OdDbOsnapPointRef::isThere() const {
  const auto isGone = [](OdDbObjectId id) { return !id.isResident(); };
  return !path_.objectIds.isEmpty() && std::ranges::none_of(path_.objectIds, isGone) &&
         std::ranges::none_of(otherPath_.objectIds, isGone);
}

bool OdDbOsnapPointRef::find(const OdGePoint3d& before, Place& place, const OdGePoint3d* other) const {
  // Which end, and how far along, is told of the object itself: in a block it may lie mirrored or turned.
  const bool isToldOfItself = type_ == kStart || type_ == kEnd || type_ == kQuad || type_ == kNear;
  const Target target = isThere() ? targetOf(path_, handles_, !isToldOfItself) : Target();
  if (!target.entity) return false;
  if (!handles_.isEmpty() && !canHave(type_, target)) return false;  // in the other file that is another object now
  const OdDbEntity& entity = *target.entity;
  OdGePoint3dArray points;
  if (type_ == kInt || type_ == kApint) {
    const Target crossing = targetOf(otherPath_, otherHandles_);
    if (crossing.entity) {
      entity.intersectWith(crossing.entity.get(), type_ == kInt ? OdDb::kOnBothOperands : OdDb::kExtendBoth, points);
    } else {
      entity.getOsnapPoints(OdDb::kSnapIntersection, 0, before, before, {}, points);
    }
    return nearestOf(points, before, place.point);
  }
  if (type_ == kPerp || type_ == kTan) {
    Place last{other ? *other : before};
    if (last_ && last_->type_ != kNone) last_->find(before, last);
    entity.getOsnapPoints(snapModeOf(type_), 0, before, last.point, {}, points);
    return nearestOf(points, before, place.point);
  }
  const auto* curve = castTo<OdDbCurve>(&entity);
  if (target.segment ? onSegment(*target.segment, entity.normal(), type_, param_, place)
                     : curve && onCurve(*curve, type_, param_, place)) {
    place.point.transformBy(target.toWorld);
    return true;
  }
  // Of several such points it is the one that it was.
  const OdGePoint3d near = target.toWorldBefore.inverse() * before;
  entity.getOsnapPoints(snapModeOf(type_), 0, near, near, {}, points);
  OdGePoint3dArray pointsBefore;
  if (target.entityBefore) target.entityBefore->getOsnapPoints(snapModeOf(type_), 0, near, near, {}, pointsBefore);
  const OdGePoint3dArray& same = pointsBefore.size() == points.size() ? pointsBefore : points;
  OdGePoint3d nearest;
  if (!nearestOf(same, near, nearest)) return false;
  place.point = target.toWorld * points[size_t(std::ranges::find(same, nearest) - same.begin())];
  return true;
}
