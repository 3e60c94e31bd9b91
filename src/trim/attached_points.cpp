#include "trim/attached_points.h"

#include "annotation/dimension.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"

namespace {

constexpr int references = 4;

// Names the point on another curve. Polylines are named by their segments.
void attach(OdDbOsnapPointRef& reference, const OdDbCurve& piece, OdDbObjectId old, const OdGePoint3d& point) {
  OdDbFullSubentPath path = reference.getIdPath();
  std::replace(path.objectIds.begin(), path.objectIds.end(), old, piece.objectId());
  double param = 0, end = 0;
  piece.getParamAtPoint(point, param), piece.getEndParam(end);
  if (castTo<OdDbPolyline>(&piece) || castTo<OdDb2dPolyline>(&piece)) {
    const int segment = std::clamp(int(param + 1e-9), 0, std::max(0, int(end + 0.5) - 1));
    const double part = param - segment;
    path.subentId = {OdDb::kEdgeSubentType, segment + 1};
    const auto type = reference.osnapType();
    if (type == OdDbOsnapPointRef::kEnd && part < 1e-9) reference.setOsnapType(OdDbOsnapPointRef::kStart);
    if (type == OdDbOsnapPointRef::kStart && part > 1 - 1e-9) reference.setOsnapType(OdDbOsnapPointRef::kEnd);
    param = part;
  } else if (castTo<OdDbLine>(&piece) && end > 0) {
    param /= end;
  }
  reference.setNearPointParam(param);
  reference.setIdPath(path);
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
      if (point && reference->getIdPath().objectIds.contains(object)) entries_.push_back({id, i, *point});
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
      if (pieces[i] == object_) break;
      if (auto changed = open<OdDbCurve>(pieces[i], OdDb::kForWrite);
          !changed->hasPersistentReactor(entry.association)) {
        changed->addPersistentReactor(entry.association);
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
