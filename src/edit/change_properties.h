// The property prompts shared by CHPROP and the Properties option of CHANGE.
#pragma once
#include "core/result.h"
#include "database/id.h"

// Enter ends the prompts and applies all changes together; Esc discards them.
HostStatus changeProperties(const OdDbObjectIdArray& ids);
