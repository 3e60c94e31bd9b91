#pragma once
#include "core/result.h"

// -ARRAY at the command line. Also used by ARRAYCLASSIC and ARRAY when called from LISP.
HostStatus runCommandLineArray();
