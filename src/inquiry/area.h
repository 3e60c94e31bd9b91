#pragma once
#include "core/result.h"

class OdDbEntity;

enum class AreaTask { kArea, kAreaAsOption, kVolume };
// All of AREA, also for commands that offer it as an option. The status that ended it.
HostStatus measureAreas(AreaTask task);
// Where an outline runs over itself parts count several times: then a line says so.
void tellOverlaps(const OdDbEntity& outline, double area);
