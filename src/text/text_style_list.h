// Text styles told at the command line.
#pragma once
#include "core/resbuf.h"

// Empty: all. Those of references may be left out, where they can't be chosen.
void printTextStyleList(const OdString& pattern = {}, bool onlyOwn = false);
HostStatus askAndListTextStyles(bool onlyOwn = false);  // the answer "?" to a question for a style
