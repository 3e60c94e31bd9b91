// What went wrong although the work went on. A script tells the first of it when it ends, and its exit status isn't 0.
#pragma once
#include "core/text.h"

void noteFailure(const OdString& what);
void reportFailure(const OdString& what);  // also on the command line, at once
const OdString& firstFailure();  // empty while all went well
