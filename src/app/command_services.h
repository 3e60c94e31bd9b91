// Helper functions for commands that add objects to the drawing. Typed access to system variables is in
// core/variables.h.
#pragma once
#include <memory>

#include "core/text.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbDatabase;
class OdDbEntity;

// Returns null and deletes the entity if it can't be added. If it is in a drawing already, returns its id.
OdDbObjectId appendEntityToCurrentSpace(std::unique_ptr<OdDbEntity> entity, OdDbDatabase* database = nullptr);
// Scale factor that gives a block its true size: from its unit, or from the annotation scale.
double scaleInDrawing(OdDbObjectId block);
