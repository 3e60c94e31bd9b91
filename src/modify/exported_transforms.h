// Entry points for other modules, which look them up by name in this library.
#pragma once
#include "geometry/point.h"

class SelectionSet;

extern "C" {
// Without prompts. Points of mocoroCopy and mocoroMove are in WCS, base points in UCS.
void mocoroCopy(const SelectionSet& objects, const OdGePoint3d& from, const OdGePoint3d& to);
void mocoroMove(const SelectionSet& objects, const OdGePoint3d& from, const OdGePoint3d& to);
void mocoroRotate(const SelectionSet& objects, const OdGePoint3d& base, double angle);
void mocoroScale(const SelectionSet& objects, const OdGePoint3d& base, double factor);

// MOVE and COPY for given objects, with prompts. procTCYD returns a HostStatus.
int procTCYD(const SelectionSet& objects);
void procNCopy(const SelectionSet& objects);
}
