// Adding to the drawing.
// System variables by type: core/variables.h.
#pragma once
#include <memory>

#include "core/text.h"
#include "database/id.h"
#include "geometry/point.h"
#include "prompts/number_text.h"

class OdDbDatabase;
class OdDbEntity;

// Null when it was not appended; the entity is gone then. One that is in a drawing already has its id.
OdDbObjectId appendEntityToCurrentSpace(std::unique_ptr<OdDbEntity> entity, OdDbDatabase* database = nullptr);

// For other modules; commands of this one ask with editor/pick_object.h. RTNORM, or RTCAN when nothing was picked.
// Locked layers are refused.
HostStatus pickSingleEntity(OdDbObjectId& id, OdGePoint3d& pickPoint, int64_t& marker, const OdString& prompt);
HostStatus pickSingleEntityWithDir(OdDbObjectId& id, OdGePoint3d& pickPoint, OdGeVector3d& pickDirection,
                                   int64_t& marker, const OdString& prompt);
