// Calculates the position of mirrored text that stays readable (MIRRTEXT 0): it fills the mirrored box and is rotated
// as little as possible.
#pragma once
#include "geometry/matrix.h"

struct MirroredText {
  MirroredText(const OdGeMatrix3d& mirror, const OdGePoint3d& boxCenter, const OdGeVector3d& direction,
               const OdGeVector3d& normal);
  OdGePoint3d moved(const OdGePoint3d& point) const;  // transforms a point of the text, such as its insertion point

  OdGeVector3d direction, normal;  // of the mirrored text
  double scale, rise;              // scale factors along the text and of its height

 private:
  OdGePoint3d oldCenter_, center_;
  OdGeVector3d oldX_, oldY_;
};
