// Finds what is wrong in a drawing, and mends it.
#pragma once
#include <functional>

#include "core/text.h"

class OdDbDatabase;

struct AuditResult {
  int objects = 0, errors = 0, fixed = 0;
};
// Tells each error in a line. Without fixing it changes nothing.
AuditResult audit(OdDbDatabase& drawing, bool fix, const std::function<void(const OdString&)>& tell);
AuditResult auditAloud(OdDbDatabase& drawing, bool fix);  // names the first hundred
