// Lets the user remove boundaries from a hatch by picking them.
#pragma once
#include "boundary/picked_loops.h"
#include "core/result.h"

// RTNONE when finished; RTKWORD if the user wants to add boundaries; RTCAN if cancelled, with all boundaries restored.
HostStatus askRemovedBoundaries(CKvHatchLoopBuilder& builder);
