// What commands share around their own logic: adding to the drawing, picking one object, numbers with all their zeros.
// System variables by type: core/variables.h.
#pragma once
#include <memory>

#include "core/text.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbDatabase;
class OdDbEntity;

// Null when it was not appended; the entity is gone then. One that is in a drawing already has its id.
OdDbObjectId appendEntityToCurrentSpace(std::unique_ptr<OdDbEntity> entity, OdDbDatabase* database = nullptr);

// RTNORM, or RTCAN when nothing was picked. Locked layers are refused.
HostStatus pickSingleEntity(OdDbObjectId& id, OdGePoint3d& pickPoint, int64_t& marker, const OdString& prompt);
HostStatus pickSingleEntityWithDir(OdDbObjectId& id, OdGePoint3d& pickPoint, OdGeVector3d& pickDirection,
                                   int64_t& marker, const OdString& prompt);

// In the drawing's units with leading and trailing zeros, whatever DIMZIN says; above the threshold in scientific form.
OdString distanceToString(double value, double threshold = 1.7976931348623157e308);
OdString angleToStringDimzin(double angle);
