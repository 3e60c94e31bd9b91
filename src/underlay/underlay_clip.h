// Clips of underlays, also for commands that clip objects of any kind.
#pragma once
#include "core/result.h"
#include "database/id.h"

HostStatus clipPickedUnderlay(OdDbObjectId underlay);  // asks what to do with its clip
