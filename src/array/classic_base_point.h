// The base point of an object for non-associative arrays.
#pragma once
#include "geometry/point.h"

class OdDbEntity;

// In UCS: the start of a line, the centre of a circle, the insertion point of text and blocks, otherwise the first
// grip. Returns false, with `point` unchanged, if there is none.
bool getBasePoint(const OdDbEntity& entity, OdGePoint3d& point);
