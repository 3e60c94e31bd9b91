// The point that stands for a whole object when copies of it are laid out.
#pragma once
#include "geometry/point.h"

class OdDbEntity;

// UCS. A line gives its start, a circle its centre, a text or block its insertion point, others their first grip.
// False, the point unchanged, when the object has none.
bool getBasePoint(const OdDbEntity& entity, OdGePoint3d& point);
