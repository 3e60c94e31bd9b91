// Projects the graphics of an object onto a plane.
#pragma once
#include "entities/entity.h"
#include "geometry/plane.h"

// Returns lines as curves in the plane, without duplicates, and filled areas as hatches. There is no hidden line
// removal.
OdDbEntityArray projectGraphics(const OdDbEntity& entity, const OdGePlane& plane);
