// The questions of -TABLE, for programs that call TABLE.
#pragma once
#include "core/resbuf.h"

HostStatus insertTableByPrompts();
