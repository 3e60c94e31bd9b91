#pragma once
#include "database/id.h"

// Reverses a curve. Attached dimensions keep their points.
bool reverseCurve(OdDbObjectId id);
