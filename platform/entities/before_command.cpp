#include "entities/before_command.h"

#include "database/follow_up.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/spatial_index.h"
#include "entities/vertex.h"

// Vertices that are gone are missing; null: none has changed.
template <class Polyline, class Vertex>
static std::unique_ptr<OdDbEntity> withOldVertices(const Polyline* polyline) {
  auto copy = cloneOf(*polyline);
  const auto now = polyline->vertices(), own = static_cast<Polyline&>(*copy).vertices();
  bool hasChanged = false;
  for (size_t i = 0; i < now.size(); ++i) {
    const auto* before = castTo<Vertex>(objectBeforeCommand(now[i]->objectId()));
    if (before) own[i]->setPosition(before->position()), hasChanged = true;
    if (!isNewInCommand(now[i]->objectId())) continue;
    static_cast<Polyline&>(*copy).removeVertex(own[i]), hasChanged = true;
  }
  return hasChanged ? std::move(copy) : nullptr;
}

std::unique_ptr<OdDbEntity> beforeCommand(OdDbObjectId id) {
  const auto now = open<OdDbEntity>(id);
  if (const auto* flat = castTo<OdDb2dPolyline>(now.get())) return withOldVertices<OdDb2dPolyline, OdDb2dVertex>(flat);
  if (const auto* free = castTo<OdDb3dPolyline>(now.get()))
    return withOldVertices<OdDb3dPolyline, OdDb3dPolylineVertex>(free);
  const auto* before = castTo<OdDbEntity>(objectBeforeCommand(id));
  return before ? cloneOf(*before) : nullptr;
}

static OdGeExtents3d placeOf(const OdDbEntity& entity, const OdGeVector3d& normal) {
  const auto before = beforeCommand(entity.objectId());
  OdGeExtents3d box;
  if ((before ? *before : entity).getGeomExtents(box)) return {};
  box.transformBy(OdGeMatrix3d::worldToPlane(normal));
  box.minPoint.z = box.maxPoint.z = 0;  // heights may differ
  return box;
}

bool mayFollow(const OdDbEntity& follower, const OdDbEntity& followed, OdGeExtents3d place) {
  if (follower.ownerId() != followed.ownerId()) return false;
  if (!place.isValid()) place = placeOf(follower, follower.normal());
  const OdGeExtents3d other = placeOf(followed, follower.normal());
  return isNewInCommand(follower.objectId()) || !place.isValid() || !other.isValid() ||
         !areApart(place, other, place.minPoint.distanceTo(place.maxPoint));
}
