// Adding to the drawing.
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
