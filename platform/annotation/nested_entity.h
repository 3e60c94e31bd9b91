// Objects within block references and viewports, as they lie in the world.
#pragma once
#include <memory>

#include "entities/entity.h"

// A copy of the last object of the path, outermost container first. What lies below an external reference goes by its
// handles there. Null when something is missing.
std::unique_ptr<OdDbEntity> entityInWorld(OdDbObjectIdArray ids, const OdArray<OdDbHandle>& handles = {});
