// Asks for the opposite corner of a rectangle aligned with the UCS axes, with a preview. kvedGetCorner instead shows a
// rectangle aligned with the screen.
#pragma once
#include "editor/input.h"

HostStatus getBoxCorner(const OdGePoint3d& base, const OdString& prompt, OdGePoint3d& point);
