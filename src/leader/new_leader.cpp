#include "leader/new_leader.h"

#include "annotation/annotative.h"
#include "annotation/leader.h"
#include "app/command_services.h"
#include "database/database.h"
#include "dim/new_dimension.h"
#include "editor/document.h"

std::unique_ptr<OdDbLeader> newLeader() {
  if (!curDatabase()) return nullptr;
  auto leader = std::make_unique<OdDbLeader>();
  leader->setDatabaseDefaults();
  applyCurrentDimStyleToLeader(*leader);
  return leader;
}

OdDbObjectId addLeader(std::unique_ptr<OdDbLeader> leader) {
  const OdDbObjectId id = appendEntityToCurrentSpace(std::move(leader));
  auto added = open<OdDbLeader>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (added && getObjectIdAnnotative(added->dimensionStyle()))
    query<OdDbAnnotativeObjectPE>(added.get())->setAnnotative(added.get(), true);
  return id;
}
