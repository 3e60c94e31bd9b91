// Helper functions for WCS points that are interpreted in the UCS.
#pragma once
#include "editor/coordinates.h"
#include "geometry/measure.h"

// For "use first point as displacement": converts the point's UCS coordinates to a WCS vector.
inline OdGeVector3d asDisplacement(const OdGePoint3d& point) { return point - kvdbUcs2Wcs(OdGePoint3d::kOrigin); }
