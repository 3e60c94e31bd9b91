// Printable area of a layout, in the units of its paper space.
#pragma once
#include "geometry/point.h"

class OdDbLayout;

struct SheetArea {
  double width = 0, height = 0;
  OdGePoint3d center;
};
SheetArea printableAreaOf(const OdDbLayout& layout);
