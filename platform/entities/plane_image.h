// What a transformation makes of a plane with things in it.
#pragma once
#include "geometry/matrix.h"

struct PlaneImage {
  OdGeVector3d normal;        // zero when nothing but a line is left
  bool keepsCircles = false;  // else they become ellipses
  bool reversed = false;      // what ran counter-clockwise about the old normal runs clockwise about the new one
  double scale = 1;           // of lengths in the plane, when circles stay circles
  double heightScale = 1;     // of thicknesses

  bool isDegenerate() const { return normal.isZeroLength(); }
};
PlaneImage imageOfPlane(const OdGeMatrix3d& matrix, const OdGeVector3d& normal);
// For what bears a text: when it is mirrored, that is read from the same side as before.
PlaneImage imageOfWrittenPlane(const OdGeMatrix3d& matrix, const OdGeVector3d& normal);

// For thick things without a plane of their own. False, with nothing changed: no number is that large.
bool transformExtrusion(const OdGeMatrix3d& matrix, OdGeVector3d& normal, double& thickness);

// Angles from the ECS X axis of a normal.
double ecsAngle(const OdGeVector3d& vector, const OdGeVector3d& normal);
OdGeVector3d ecsDirection(double angle, const OdGeVector3d& normal);
// The unit normal in `unit`; false for a zero vector.
bool unitNormal(const OdGeVector3d& vector, OdGeVector3d& unit);
