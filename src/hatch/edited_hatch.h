// Changing a hatch that stands in the drawing.
#pragma once
#include "boundary/picked_loops.h"
#include "hatch/create_hatch.h"

class OdDbHatch;

// One hatch, alone or with objects that bound it: what was selected before, or asked for. RTNORM, RTNONE, RTCAN.
HostStatus selectHatchForEdit(OdDbObjectId& id, bool allowGradient);

// The settings that make a hatch anew as it is: its own associativity and origin.
HatchSettings settingsOf(OdDbObjectId hatch);
// Through the builder, with everything but its loops as before. Further hatches look the same. False after a message.
bool rebuildHatch(OdDbObjectId hatch, CKvHatchLoopBuilder& builder, HatchSettings settings);
bool isAnnotative(const OdDbHatch& hatch);
void setAnnotative(OdDbHatch& hatch, bool on);
