// Finds and repairs errors in a drawing.
#pragma once
#include <functional>

#include "core/text.h"

class OdDbDatabase;

struct AuditResult {
  int objects = 0, errors = 0, fixed = 0;
};
// Calls `report` with one line for each error. Without `fix` the drawing isn't changed.
AuditResult audit(OdDbDatabase& drawing, bool fix, const std::function<void(const OdString&)>& report);
AuditResult auditAndPrint(OdDbDatabase& drawing, bool fix);  // prints the first hundred errors
