// The prompts of -TABLE, also used when a program calls TABLE.
#pragma once
#include "core/resbuf.h"

HostStatus insertTableByPrompts();
