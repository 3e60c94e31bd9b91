// Draw order of a block's entities.
#pragma once
#include "database/id.h"

// Back to front; the order of insertion if no other is stored.
OdDbObjectIdArray entitiesInDrawOrder(OdDbObjectId block);
