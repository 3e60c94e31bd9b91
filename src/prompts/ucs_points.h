// World points measured and moved along the axes of the UCS.
#pragma once
#include "editor/coordinates.h"
#include "geometry/measure.h"

// What "use first point as displacement" means: its coordinates, read along the axes of the UCS. WCS.
inline OdGeVector3d asDisplacement(const OdGePoint3d& point) { return point - kvdbUcs2Wcs(OdGePoint3d::kOrigin); }
