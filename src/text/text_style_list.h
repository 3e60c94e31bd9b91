// Lists text styles at the command line.
#pragma once
#include "core/resbuf.h"

// An empty pattern lists all. onlyOwn omits styles of external references, which can't be selected.
void printTextStyleList(const OdString& pattern = {}, bool onlyOwn = false);
HostStatus askAndListTextStyles(bool onlyOwn = false);  // for the answer "?" at a style prompt
