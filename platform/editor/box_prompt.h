// The other corner of a box whose sides lie along the axes of the UCS, as it is shown. That of kvedGetCorner is a
// window: its sides lie along those of the screen.
#pragma once
#include "editor/input.h"

HostStatus getBoxCorner(const OdGePoint3d& base, const OdString& prompt, OdGePoint3d& point);
