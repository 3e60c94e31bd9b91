// A point that tells a direction or a way from another one. Where nothing snaps it lies as high as that: nobody can
// show a height in a plan. That of kvedGetPoint, from which one draws, lies at the elevation there.
#pragma once
#include "editor/input.h"

HostStatus getLevelPoint(const OdGePoint3d& base, const OdString& prompt, OdGePoint3d& point);
// Nobody sees there that two points lie at different heights. UCS.
void tellHeights(const OdGePoint3d& from, const OdGePoint3d& to);
