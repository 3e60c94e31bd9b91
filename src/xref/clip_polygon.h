// Asks for the corners of a clip in the plane of the UCS; none of its edges cross.
#pragma once
#include "geometry/point.h"

// UCS. RTCAN on Esc and with less than three corners.
HostStatus askClipPolygon(OdGePoint2dArray& corners);
