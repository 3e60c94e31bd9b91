// Blocks as they are seen.
#pragma once
#include "database/id.h"

OdDbObjectIdArray entitiesInDrawOrder(OdDbObjectId block);  // back to front; else in the order of being added
