// Calculates the position of mirrored text that stays readable (MIRRTEXT 0): it fills the mirrored box and stays
// upright.
#pragma once
#include "geometry/matrix.h"

class OdDbEntity;

// Whether a text with this direction can be read from below or from the right in the current UCS.
bool isUpright(const OdDbEntity& text, const OdGeVector3d& direction, const OdGeVector3d& normal);

struct MirroredText {
  MirroredText(const OdDbEntity& text, const OdGeMatrix3d& mirror, const OdGePoint3d& boxCenter,
               const OdGeVector3d& direction, const OdGeVector3d& normal);
  OdGePoint3d moved(const OdGePoint3d& point) const;  // transforms a point of the text, such as its insertion point

  OdGeVector3d direction, normal;  // of the mirrored text
  double scale, rise;              // scale factors along the text and of its height

 private:
  OdGePoint3d oldCenter_, center_;
  OdGeVector3d oldX_, oldY_;
};
