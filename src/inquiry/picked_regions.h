#pragma once
#include <memory>

#include "core/array.h"
#include "geometry/point.h"

class OdDbRegion;

// What encloses a point of the world in the plane of the UCS: the outline, then its islands. The regions are copies;
// the drawing is as it was.
OdArray<std::unique_ptr<OdDbRegion>> regionsAround(const OdGePoint3d& point);
