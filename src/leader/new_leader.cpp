#include "leader/new_leader.h"

#include "annotation/annotative.h"
#include "annotation/leader.h"
#include "app/command_services.h"
#include "database/database.h"
#include "dim/new_dimension.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/views.h"
#include "entities/viewport.h"

std::unique_ptr<OdDbLeader> newLeader() {
  const OdDbDatabase* database = curDatabase();
  if (!database) return nullptr;
  auto leader = std::make_unique<OdDbLeader>();
  leader->setDatabaseDefaults();
  applyCurrentDimStyleToLeader(*leader);
  const auto scale = database->cannoscale();
  double factor = 1;
  if (getObjectIdAnnotative(leader->dimensionStyle()) && scale && !scale->getScale(factor) && factor > 0)
    leader->setDimscale(1 / factor);
  takeLayoutScale(*leader);
  return leader;
}

double layoutScale() {
  const auto viewport = lmutads::isModelSpace() ? lmutads::openCurViewPort(OdDb::kForRead) : Opened<OdDbViewport>();
  return viewport && viewport->customScale() > 0 ? 1 / viewport->customScale() : 1;
}

void takeLayoutScale(DimensionSettings& settings) {
  if (const double scale = layoutScale(); settings.dimscale() == 0 && scale != 1) settings.setDimscale(scale);
}

OdDbObjectId addLeader(std::unique_ptr<OdDbLeader> leader) {
  const OdDbObjectId id = appendEntityToCurrentSpace(std::move(leader));
  auto added = open<OdDbLeader>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (added && getObjectIdAnnotative(added->dimensionStyle()))
    query<OdDbAnnotativeObjectPE>(added.get())->setAnnotative(added.get(), true);
  return id;
}
