#include "core/failures.h"

static OdString first;

void noteFailure(const OdString& what) {
  if (!first.empty()) return;
  first = OdString(what).trim();
  first.replace(L"\n", L" ");
}
const OdString& firstFailure() { return first; }
