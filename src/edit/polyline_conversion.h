// Lines, arcs and splines that become polylines, as PEDIT offers.
#pragma once
#include "core/result.h"
#include "core/text.h"
#include "database/id.h"

bool canBecomePolyline(OdDbObjectId id);
// True at once with PEDITACCEPT. Esc is a No.
bool askWhetherToConvert(const OdString& prompt, bool saysNoPolyline);
// A line or an arc keeps its id. PLINETYPE tells of which kind the polyline is.
bool convertToPolyline(OdDbObjectId lineOrArc);
