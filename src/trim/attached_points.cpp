#include "trim/attached_points.h"

#include "annotation/dimension.h"
#include "entities/curve.h"
#include "entities/vertex.h"
#include "prompts/point_references.h"

namespace {

constexpr int references = 4;

// Itself, or only a vertex of it.
bool names(const OdDbOsnapPointRef& reference, OdDbObjectId object) {
  const OdDbObjectIdArray& ids = reference.getIdPath().objectIds;
  if (ids.isEmpty() || ids.contains(object)) return !ids.isEmpty();
  auto vertex = open<OdDbVertex>(ids.last());
  return vertex && vertex->ownerId() == object;
}

// Names the point on another curve.
void attach(OdDbOsnapPointRef& reference, const OdDbCurve& piece, OdDbObjectId old, const OdGePoint3d& point) {
  DimAssocPointRef moved;
  moved.osnapType = reference.osnapType();
  moved.path = {reference.getIdPath().objectIds, {}};
  OdDbObjectIdArray& ids = moved.path.objectIds;
  while (ids.length() > 1 && ids.contains(old) && ids.last() != old) ids.removeAt(ids.size() - 1);  // a vertex of it
  ids.last() = piece.objectId();
  referTo(piece, point, moved);
  reference.setOsnapType(moved.osnapType);
  reference.setNearPointParam(moved.nearPointParam);
  reference.setIdPath(moved.path);
}

}  // namespace

AttachedPoints::AttachedPoints(OdDbObjectId object) : object_(object) {
  std::vector<OdDbObjectId> reactors;
  if (auto entity = open<OdDbEntity>(object)) reactors = entity->persistentReactors();
  for (OdDbObjectId id : reactors) {
    auto association = open<OdDbDimAssoc>(id);
    auto dimension = association ? open<OdDbDimension>(association->dimObjId()) : Opened<OdDbDimension>();
    for (int i = 0; dimension && i < references; ++i) {
      const OdDbOsnapPointRef* reference = association->pointRef(i);
      const OdGePoint3d* point = reference ? dimension->associationPoint(i) : nullptr;
      if (point && names(*reference, object)) entries_.push_back({id, i, *point});
    }
  }
}

void AttachedPoints::moveTo(const OdDbObjectIdArray& pieces) const {
  for (const Entry& entry : entries_) {
    auto association = open<OdDbDimAssoc>(entry.association, OdDb::kForWrite);
    const OdDbOsnapPointRef* old = association ? association->pointRef(entry.index) : nullptr;
    for (size_t i = 0; old && i < pieces.size(); ++i) {
      auto piece = open<OdDbCurve>(pieces[i]);
      OdGePoint3d nearest;
      if (!piece || piece->getClosestPointTo(entry.point, nearest) || !nearest.isEqualTo(entry.point)) continue;
      OdDbOsnapPointRef moved = *old;
      attach(moved, *piece, object_, entry.point);
      association->setPointRef(entry.index, &moved);
      piece = {};
      for (OdDbObjectId id : {pieces[i], moved.getIdPath().objectIds.last()}) {  // the vertex of an old polyline, too
        auto changed = open<OdDbObject>(id, OdDb::kForWrite);
        if (changed && !changed->hasPersistentReactor(entry.association)) {
          changed->addPersistentReactor(entry.association);
        }
      }
      break;
    }
  }
  // What no longer speaks of the first piece needn't hear of it.
  auto first = open<OdDbEntity>(object_, OdDb::kForWrite);
  for (const Entry& entry : entries_) {
    auto association = open<OdDbDimAssoc>(entry.association);
    OdDbObjectIdArray ids;
    if (association) association->getDimAssocGeomIds(ids);
    if (first && !ids.contains(object_)) first->removePersistentReactor(entry.association);
  }
}
