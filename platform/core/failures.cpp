#include "core/failures.h"

static OdString first;

void noteFailure(const OdString& what) {
  if (!first.empty()) return;
  first = OdString(what).trim();
  first.replace(L"\r", L"");
  first.replace(L"\n", L" ");
}
void reportFailure(const OdString& what) {
  kvutPrintf(L"\n%s", what);
  noteFailure(what);
}
const OdString& firstFailure() { return first; }
