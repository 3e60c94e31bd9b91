// Functions of solids that hatches need. They can't include its headers.
#pragma once
#include <memory>
#include <vector>

#include "core/array.h"

class OdDbHatch;
class OdDbRegion;
class OdGeCurve2d;

// Creates a region from the filled area.
OdResult regionOfHatch(const OdDbHatch& hatch, std::unique_ptr<OdDbRegion>& region);
// Edges of the filled area in the plane of the hatch: outer loops are counter-clockwise, holes clockwise.
OdResult edgesOfFilledHatch(const OdDbHatch& hatch, std::vector<OdArray<std::unique_ptr<OdGeCurve2d>>>& loops);
