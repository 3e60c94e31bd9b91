// Where on the sheet at work something can be printed.
#pragma once
#include "core/result.h"
#include "geometry/point.h"

class OdDbLayout;

struct SheetArea {
  double width = 0, height = 0;
  OdGePoint3d center;
};
SheetArea printableAreaOf(const OdDbLayout& layout);  // in the units of the paper
HostStatus getLayoutPrintableArea(SheetArea& area);
