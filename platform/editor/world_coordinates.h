// Reads properties in world coordinates, for lists and labels that must not change with the UCS:
//
//   const ScopedValue world(inWorldCoordinates, true);
#pragma once
#include "core/scoped_value.h"

extern bool inWorldCoordinates;  // kvedGetCurrentUCS() returns the world; the drawing keeps its UCS
