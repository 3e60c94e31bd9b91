// Failures that didn't stop the work. A script reports the first of them when it ends, and its exit status isn't 0.
#pragma once
#include "core/text.h"

void noteFailure(const OdString& what);
void reportFailure(const OdString& what);  // also prints it on the command line at once
const OdString& firstFailure();  // empty if there was none
