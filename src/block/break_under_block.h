// Curves that run below a block are cut at its outline, or hidden there.
#pragma once
#include "database/id.h"

enum class BreakMode { kCut, kHide };
void breakBlockReference(OdDbObjectId reference, BreakMode mode);
// Turned along the curve on which its insertion point lies; without one it stays.
void alignWithCurve(OdDbObjectId reference);
