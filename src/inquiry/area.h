#pragma once
#include "core/result.h"

class OdDbEntity;

enum class AreaTask { kArea, kAreaAsOption, kVolume };
// Runs the AREA command, also as an option of other commands. Returns the status that ended it.
HostStatus measureAreas(AreaTask task);
// If a self-intersecting outline counts parts of the area several times, prints a message.
void warnOfOverlaps(const OdDbEntity& outline, double area);
