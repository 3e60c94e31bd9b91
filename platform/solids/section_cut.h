// What cutting bodies by planes leaves, for sections and drawing views.
#pragma once
#include "annotation/hatch.h"
#include "solids/modeller.h"
#include "solids/region.h"

// The part on the side of the normal and the other one; null where there is nothing. False: it can't be done.
bool partBody(const BodyShape& body, const OdGePlane& plane, BodyShape& front, BodyShape& back);

// With the loops of the area, but no pattern yet: that runs as seen from the side to which the normal points.
std::unique_ptr<OdDbHatch> hatchOver(const OdDbRegion& area, const OdGeVector3d& normal);
