// The list of properties that CHPROP and the Properties option of CHANGE ask for.
#pragma once
#include "core/result.h"
#include "database/id.h"

// Enter ends the list and writes what was chosen to all objects; with Esc nothing changes.
HostStatus changeProperties(const OdDbObjectIdArray& ids);
