// Creates non-associative arrays: plain copies in rows and columns or around a centre. Points and directions are in the
// UCS.
#pragma once
#include "core/result.h"
#include "editor/kept_point.h"

class RxSelectSet;

struct RectangularArray {
  int rows = 1, columns = 1;
  double rowSpacing = 0, columnSpacing = 0;
  double angle = 0;         // direction of the rows; its sign depends on ANGDIR
  bool angleGiven = false;  // otherwise SNAPANG is used
};

struct PolarArray {
  UcsPoint center, basePoint;
  int itemCount = 0;     // including the original objects
  double itemAngle = 0;  // degrees, counter-clockwise
  bool rotateItems = true;
  bool basePointFromObjects = true;  // if items aren't rotated: uses the base point of the last selected object
};

// Return RTNORM; RTCAN if the user interrupted, which keeps the copies made so far; RTNONE if there was nothing to
// copy.
HostStatus buildArray(const RxSelectSet& objects, const RectangularArray& array);
HostStatus buildArray(const RxSelectSet& objects, const PolarArray& array);
