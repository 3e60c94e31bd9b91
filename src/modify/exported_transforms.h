// Entry points for other modules: they find them in the module's library by name.
#pragma once
#include "geometry/point.h"

class SelectionSet;

extern "C" {
// Without any question. Points of mocoroCopy and mocoroMove are in the WCS, the base points in the UCS.
void mocoroCopy(const SelectionSet& objects, const OdGePoint3d& from, const OdGePoint3d& to);
void mocoroMove(const SelectionSet& objects, const OdGePoint3d& from, const OdGePoint3d& to);
void mocoroRotate(const SelectionSet& objects, const OdGePoint3d& base, double angle);
void mocoroScale(const SelectionSet& objects, const OdGePoint3d& base, double factor);

// MOVE and COPY of given objects, with their questions. A HostStatus.
int procTCYD(const SelectionSet& objects);
void procNCopy(const SelectionSet& objects);
}
