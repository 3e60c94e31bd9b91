// Dimensions that a message speaks of are named by what they read, so that the user finds them.
#pragma once
#include "core/text.h"
#include "database/id.h"

OdString whatTheyRead(const OdDbObjectIdArray& dimensions);    // " They read: 1250, 300 (Layout1)."
void tellNoLongerFollow(const OdDbObjectIdArray& dimensions);  // what they measured was replaced
