#pragma once
#include "core/result.h"

// All of DIST, for commands that offer it as an option. RTCAN when the user gave up after the first point.
HostStatus measureDistance();
