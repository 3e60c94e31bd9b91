#include "entities/before_command.h"

#include "database/follow_up.h"
#include "entities/owned_entities.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/spatial_index.h"
#include "entities/vertex.h"

// The polyline with its vertices as they were before the command, except those erased since. Null if none has changed.
template <class Polyline, class Vertex>
static std::unique_ptr<OdDbEntity> withOldVertices(const Polyline& polyline) {
  std::vector<std::unique_ptr<Vertex>> old;
  bool hasChanged = false;
  for (const Vertex* vertex : polyline.vertices()) {
    const bool isNew = isNewInCommand(vertex->objectId());
    const auto* before = castTo<Vertex>(objectBeforeCommand(vertex->objectId()));
    hasChanged |= isNew || before;
    if (isNew) continue;
    old.push_back(cloneOf(*vertex));
    if (before) old.back()->setPosition(before->position());
  }
  if (!hasChanged) return nullptr;
  std::unique_ptr<Polyline> copy;
  {
    const OwnedEntities::LeaveOut leaveOut;
    copy = cloneOf(polyline);
  }
  for (auto& vertex : old) copy->appendVertex(std::move(vertex));
  return copy;
}

std::unique_ptr<OdDbEntity> beforeCommand(OdDbObjectId id) {
  const auto now = open<OdDbEntity>(id);
  const auto* before = castTo<OdDbEntity>(objectBeforeCommand(id));
  if (before && now && before->isA() != now->isA()) return cloneOf(*before);
  if (const auto* flat = castTo<OdDb2dPolyline>(now.get())) return withOldVertices<OdDb2dPolyline, OdDb2dVertex>(*flat);
  if (const auto* free = castTo<OdDb3dPolyline>(now.get()))
    return withOldVertices<OdDb3dPolyline, OdDb3dPolylineVertex>(*free);
  return before ? cloneOf(*before) : nullptr;
}

OdGeExtents3d placeBeforeCommand(const OdDbEntity& entity, const OdGeVector3d& normal) {
  const auto before = beforeCommand(entity.objectId());
  OdGeExtents3d box;
  if ((before ? *before : entity).getGeomExtents(box)) return {};
  box.transformBy(OdGeMatrix3d::worldToPlane(normal));
  box.minPoint.z = box.maxPoint.z = 0;  // heights are ignored
  return box;
}

bool mayFollow(const OdDbEntity& follower, const OdDbEntity& followed, OdGeExtents3d place) {
  if (follower.ownerId() != followed.ownerId()) return false;
  if (!place.isValid()) place = placeBeforeCommand(follower, follower.normal());
  const OdGeExtents3d other = placeBeforeCommand(followed, follower.normal());
  return isNewInCommand(follower.objectId()) || !place.isValid() || !other.isValid() ||
         !areApart(place, other, place.minPoint.distanceTo(place.maxPoint));
}
