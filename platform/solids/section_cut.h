// Cuts bodies by planes, for sections and drawing views.
#pragma once
#include "annotation/hatch.h"
#include "solids/modeller.h"
#include "solids/region.h"

// `front` is the part on the side of the normal; a part is null if it is empty. False if the operation failed.
bool partBody(const BodyShape& body, const OdGePlane& plane, BodyShape& front, BodyShape& back);

// A hatch with the loops of the area and without a pattern. Its normal is the given one, so the pattern is seen from
// that side.
std::unique_ptr<OdDbHatch> hatchOver(const OdDbRegion& area, const OdGeVector3d& normal);
