#include "app/command_services.h"

#include "editor/current_space.h"
#include "editor/selection.h"
#include "entities/entity.h"

OdDbObjectId appendEntityToCurrentSpace(std::unique_ptr<OdDbEntity> entity, OdDbDatabase* database) {
  return lmutads::postToDb(std::move(entity), {}, database);
}

HostStatus pickSingleEntityWithDir(OdDbObjectId& id, OdGePoint3d& pickPoint, OdGeVector3d& pickDirection,
                                   int64_t& marker, const OdString& prompt) {
  RxSelectSet selection;
  selection.setSingleOnly(true);
  selection.setFilterLockedLayer(true);
  if (selection.userSelect(prompt) != kSelected) return RTCAN;
  if (selection.pickPointAndDirAt(0, pickPoint, pickDirection) != RTNORM) return RTCAN;
  if (selection.gsMarkAt(0, marker) != RTNORM) return RTCAN;
  id = selection.objectIdAt(0);
  return RTNORM;
}

HostStatus pickSingleEntity(OdDbObjectId& id, OdGePoint3d& pickPoint, int64_t& marker, const OdString& prompt) {
  OdGeVector3d direction;
  return pickSingleEntityWithDir(id, pickPoint, direction, marker, prompt);
}
