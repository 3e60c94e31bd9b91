// Objects smaller than a few pixels are drawn as a dot.
#pragma once
#include "geometry/point.h"
#include "graphics/view.h"

inline double sizeOfDot(const OdGsView& view) {  // in drawing units; 0: no dots, draw every object
  constexpr double pixels = 3;
  return view.isPerspective() ? 0 : pixels * view.pixelSize();
}
// False for boxes of zero size: these contain only points or lights, whose symbols have a constant screen size.
inline bool isTiny(const OdGeExtents3d& box, double size) {
  const double length = box.isValid() ? (box.maxPoint - box.minPoint).lengthSqrd() : 0;
  return length > 0 && length < size * size;
}
