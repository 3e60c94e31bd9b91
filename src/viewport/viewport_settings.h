// Copies the view of one viewport to another, which keeps its frame.
#pragma once
#include "core/result.h"
#include "database/id.h"

class OdDbAbstractViewTableRecord;
class OdDbObject;
class OdDbViewport;

// Copies direction, target, twist, visual style and UCS. From viewports of the Model tab also grid and snap, which are
// only switched on, never off.
void copyVportRecordToViewport(OdDbViewport& viewport, const OdDbAbstractViewTableRecord& record);
// Copies everything except the twist angle.
HostStatus copyViewportViewData(OdDbViewport& destination, const OdDbViewport& source);
HostStatus copyViewportSettingsFromId(OdDbViewport& destination, OdDbObjectId source);
HostStatus copyViewportSettingsFromNumber(OdDbViewport& destination, int source);  // CVPORT of the source
