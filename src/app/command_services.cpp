#include "app/command_services.h"

#include "editor/current_space.h"
#include "entities/entity.h"

OdDbObjectId appendEntityToCurrentSpace(std::unique_ptr<OdDbEntity> entity, OdDbDatabase* database) {
  return lmutads::postToDb(std::move(entity), {}, database);
}
