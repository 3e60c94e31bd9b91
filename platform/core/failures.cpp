#include "core/failures.h"

static OdString first;

void noteFailure(const OdString& what) {
  if (first.empty()) first = OdString(what).trim();
}
const OdString& firstFailure() { return first; }
