#pragma once
#include "core/result.h"

// Runs the DIST command, also as an option of other commands. RTCAN if the user cancels after the first point.
HostStatus measureDistance();
