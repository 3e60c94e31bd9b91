// Boundaries are taken away again by picking them.
#pragma once
#include "boundary/picked_loops.h"
#include "core/result.h"

// RTNONE; RTKWORD when the user wants to add some instead; RTCAN: all are back.
HostStatus askRemovedBoundaries(CKvHatchLoopBuilder& builder);
