// Edits an existing hatch.
#pragma once
#include "boundary/picked_loops.h"
#include "hatch/create_hatch.h"

class OdDbHatch;

// Selects a single hatch, optionally together with its boundary objects: uses the existing selection or prompts.
// Returns RTNORM, RTNONE or RTCAN.
HostStatus selectHatchForEdit(OdDbObjectId& id, bool allowGradient);

// Settings to recreate the hatch unchanged, with its own associativity and origin.
HatchSettings settingsOf(OdDbObjectId hatch);
// Replaces the loops of the hatch with those of the builder and keeps everything else. Additional hatches get the same
// look. Returns false after an error message.
bool rebuildHatch(OdDbObjectId hatch, CKvHatchLoopBuilder& builder, HatchSettings settings);
bool isAnnotative(const OdDbHatch& hatch);
void setAnnotative(OdDbHatch& hatch, bool on);
