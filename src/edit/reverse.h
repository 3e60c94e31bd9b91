#pragma once
#include "database/id.h"

// Turns a curve round. The points of dimensions that are attached to it stay where they are.
bool reverseCurve(OdDbObjectId id);
