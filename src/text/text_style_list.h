// Text styles told at the command line.
#pragma once
#include "core/resbuf.h"

void printTextStyleList(const OdString& pattern = {});  // empty: all
HostStatus askAndListTextStyles();                      // the answer "?" to a question for a style
