#pragma once
#include "core/result.h"

// -ARRAY: the whole command at the prompts. ARRAYCLASSIC and ARRAY run it when an expression calls them.
HostStatus runCommandLineArray();
