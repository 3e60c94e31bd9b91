#pragma once
#include <memory>

#include "core/array.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbRegion;

// The area around a point (WCS) without its islands, in the UCS plane. The region is a free copy; the drawing isn't
// changed. Adds the objects along the loops to `loopObjects`. Prints why there is none; `noBoundary` for an open
// outline.
std::unique_ptr<OdDbRegion> regionAround(const OdGePoint3d& point, const OdString& noBoundary,
                                         OdDbObjectIdArray* loopObjects = nullptr);
