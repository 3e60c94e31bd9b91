#pragma once
#include <memory>

#include "core/array.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbRegion;

// The outline around a point, followed by its islands, in the UCS plane. The point is in WCS. The regions are free
// copies; the drawing isn't changed. Adds the objects along the loops to `loopObjects`.
OdArray<std::unique_ptr<OdDbRegion>> regionsAround(const OdGePoint3d& point, OdDbObjectIdArray* loopObjects = nullptr);
