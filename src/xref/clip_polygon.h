// Prompts for the corners of a clipping polygon in the plane of the UCS. Rejects edges that intersect.
#pragma once
#include "geometry/point.h"

// In UCS coordinates. RTCAN on Esc or if there are less than three corners.
HostStatus askClipPolygon(OdGePoint2dArray& corners);
