// Viewports of the sheet at work whose frame is another object: users pick that object.
#pragma once
#include <map>

#include "database/id.h"

std::map<OdDbObjectId, OdDbObjectId> viewportsByOutline();
// The one whose outline an object is; null when it is none.
OdDbObjectId findViewportByClipEntity(OdDbObjectId outline);
