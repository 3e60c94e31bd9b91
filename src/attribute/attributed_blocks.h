// The blocks whose references carry values.
#pragma once
#include "core/result.h"
#include "database/id.h"

bool isAttributedBlock(OdDbObjectId block);   // it has definitions, or a reference has attributes
OdDbObjectIdArray collectAttributedBlocks();  // of the user, with definitions
// Asks until a reference of one of these blocks is picked. RTNONE on Enter, RTCAN on Esc.
HostStatus pickAttributedReference(const OdDbObjectIdArray& blocks, OdDbObjectId& reference, OdDbObjectId& block);
