#pragma once
#include "core/result.h"

enum class AreaTask { kArea, kAreaAsOption, kVolume };
// All of AREA, also for commands that offer it as an option. The status that ended it.
HostStatus measureAreas(AreaTask task);
