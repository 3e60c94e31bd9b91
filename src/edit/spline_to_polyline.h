// Splines drawn as polylines: SPLINEDIT and PEDIT make them, and share the precision that was last asked for.
#pragma once
#include "core/result.h"
#include "core/text.h"
#include "database/id.h"

// 0 to 99. The prompt has a %d for the last one; empty: the usual question. For a helix any precision above 0 is asked
// about. RTCAN on Esc.
HostStatus askPolylinePrecision(bool isHelix, const OdString& prompt, int& precision);

// A new polyline in the current space with the properties of the spline, which goes unless DELOBJ keeps it. Null when
// there is none.
OdDbObjectId makePolylineOf(OdDbObjectId spline, int precision);
