// Of what is smaller than a few pixels nobody sees the shape: a dot stands for it.
#pragma once
#include "geometry/point.h"
#include "graphics/view.h"

inline double sizeOfDot(const OdGsView& view) {  // drawing units; 0: everything is drawn as it is
  constexpr double pixels = 3;
  return view.isPerspective() ? 0 : pixels * view.pixelSize();
}
// What has no size at all holds points or lamps alone, whose signs are large at any distance.
inline bool isTiny(const OdGeExtents3d& box, double size) {
  const double length = box.isValid() ? (box.maxPoint - box.minPoint).lengthSqrd() : 0;
  return length > 0 && length < size * size;
}
