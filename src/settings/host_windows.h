// Message of commands for parts of the user interface that don't exist here.
#pragma once
#include "core/translation.h"

constexpr Text notAvailable{0, L"\n%s is not available in this program."};  // %s is the command, e.g. "RIBBON"
