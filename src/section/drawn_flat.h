// What an object draws, laid flat.
#pragma once
#include "entities/entity.h"
#include "geometry/plane.h"

// Its lines as curves of the plane, each once, and its filled areas as hatches. As wires: nothing hides anything.
OdDbEntityArray drawnFlat(const OdDbEntity& entity, const OdGePlane& plane);
