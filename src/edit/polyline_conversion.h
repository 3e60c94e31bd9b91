// Converts lines, arcs and splines to polylines for PEDIT.
#pragma once
#include "core/result.h"
#include "core/text.h"
#include "database/id.h"

bool canBecomePolyline(OdDbObjectId id);
// Returns true without asking if PEDITACCEPT is set. Esc means No.
bool askWhetherToConvert(const OdString& prompt, bool saysNoPolyline);
// The polyline keeps the object's id. PLINETYPE determines its class.
bool convertToPolyline(OdDbObjectId lineOrArc);
