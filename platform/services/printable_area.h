// Printable area of a layout, in the units of its paper space.
#pragma once
#include "geometry/point.h"

class OdDbLayout;

struct LayoutArea {
  double width = 0, height = 0;
  OdGePoint3d center;
};
LayoutArea printableAreaOf(const OdDbLayout& layout);
