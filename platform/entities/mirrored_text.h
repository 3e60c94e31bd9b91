// Where a text comes to lie that is mirrored but stays readable: in the mirrored box, turned as little as possible.
#pragma once
#include "geometry/matrix.h"

struct MirroredText {
  MirroredText(const OdGeMatrix3d& mirror, const OdGePoint3d& boxCenter, const OdGeVector3d& direction,
               const OdGeVector3d& normal);
  OdGePoint3d moved(const OdGePoint3d& point) const;  // a point that belongs to the text

  OdGeVector3d direction, normal;  // of the new text
  double scale, rise;              // along it, and of its height

 private:
  OdGePoint3d oldCenter_, center_;
  OdGeVector3d oldX_, oldY_;
};
