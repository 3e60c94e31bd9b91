// Cuts or hides the parts of curves that are covered by a block reference.
#pragma once
#include "database/id.h"

enum class BreakMode { kCut, kHide };
void breakBlockReference(OdDbObjectId reference, BreakMode mode);
// Rotates the block reference to the direction of the curve at its insertion point, if there is one.
void alignWithCurve(OdDbObjectId reference);
