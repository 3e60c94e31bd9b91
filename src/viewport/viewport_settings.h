// A viewport of a sheet takes over how another one looks at the model. Its frame stays.
#pragma once
#include "core/result.h"
#include "database/id.h"

class OdDbAbstractViewTableRecord;
class OdDbObject;
class OdDbViewport;

// Direction, target, twist, style and UCS; of a viewport of the Model tab grid and snap as well, which are turned on
// but never off.
void copyVportRecordToViewport(OdDbViewport& viewport, const OdDbAbstractViewTableRecord& record);
// Everything, without the twist.
HostStatus copyViewportViewData(OdDbViewport& destination, const OdDbViewport& source);
