// Converts splines to polylines for SPLINEDIT and PEDIT, which share the last precision.
#pragma once
#include "core/result.h"
#include "core/text.h"
#include "database/id.h"

// Asks for a precision from 0 to 99. `prompt` must contain %d for the default; if empty, the standard prompt is used.
// For a helix, asks for confirmation if the precision is above 0. RTCAN after Esc.
HostStatus askPolylinePrecision(bool isHelix, const OdString& prompt, int& precision);

// Adds a polyline with the properties of the spline to the current space. Erases the spline, unless DELOBJ keeps it.
// Null on failure.
OdDbObjectId makePolylineOf(OdDbObjectId spline, int precision);
