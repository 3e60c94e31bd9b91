// Lays out plain copies of objects in rows and columns, or around a centre. Points and directions are in the UCS.
#pragma once
#include "core/result.h"
#include "editor/kept_point.h"

class RxSelectSet;

struct RectangularArray {
  int rows = 1, columns = 1;
  double rowSpacing = 0, columnSpacing = 0;
  double angle = 0;         // of the rows, in the ANGDIR sense …
  bool angleGiven = false;  // … or else SNAPANG
};

struct PolarArray {
  UcsPoint center, basePoint;
  int itemCount = 0;     // with the objects themselves
  double itemAngle = 0;  // degrees, counter-clockwise
  bool rotateItems = true;
  bool basePointFromObjects = true;  // where items aren't rotated: that of the last selected object goes round
};

// RTNORM; RTCAN when the user broke it off: the copies made so far stay; RTNONE when there was nothing to copy.
HostStatus buildArray(const RxSelectSet& objects, const RectangularArray& array);
HostStatus buildArray(const RxSelectSet& objects, const PolarArray& array);
