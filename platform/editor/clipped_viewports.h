// Viewports clipped by another object. Users select such a viewport by picking its clipping object.
#pragma once
#include <map>

#include "database/id.h"

std::map<OdDbObjectId, OdDbObjectId> viewportsByOutline();
// The viewport clipped by this object, or null.
OdDbObjectId findViewportByClipEntity(OdDbObjectId outline);
