// A point that is still needed after the next question: a click there may lead into a viewport with another UCS.
#pragma once
#include "editor/input.h"
#include "editor/session.h"

HostStatus kvedGetPoint(const UcsPoint* base, const OdString& prompt, UcsPoint& point);

inline OdGePoint3d operator+(const UcsPoint& point, const OdGeVector3d& way) { return OdGePoint3d(point) + way; }
inline OdGeVector3d operator-(const UcsPoint& point, const OdGePoint3d& from) { return OdGePoint3d(point) - from; }
