// How a transformation changes a plane and the geometry in it.
#pragma once
#include "geometry/matrix.h"

struct PlaneImage {
  OdGeVector3d normal;        // zero if the plane collapses into a line
  bool keepsCircles = false;  // otherwise circles become ellipses
  bool reversed = false;      // counter-clockwise becomes clockwise
  double scale = 1;           // of lengths in the plane; valid if keepsCircles
  double heightScale = 1;     // of thicknesses along the normal

  bool isDegenerate() const { return normal.isZeroLength(); }
};
PlaneImage imageOfPlane(const OdGeMatrix3d& matrix, const OdGeVector3d& normal);
// For planes that contain text: mirrored text stays readable from the same side.
PlaneImage imageOfWrittenPlane(const OdGeMatrix3d& matrix, const OdGeVector3d& normal);

// Transforms the normal and thickness of an extruded entity that has no plane of its own, such as a line. Returns
// false, with nothing changed, on numeric overflow.
bool transformExtrusion(const OdGeMatrix3d& matrix, OdGeVector3d& normal, double& thickness);

// Angles measured from the ECS X axis of the normal.
double ecsAngle(const OdGeVector3d& vector, const OdGeVector3d& normal);
OdGeVector3d ecsDirection(double angle, const OdGeVector3d& normal);
// Normalises `vector` into `unit`; false for a zero vector.
bool unitNormal(const OdGeVector3d& vector, OdGeVector3d& unit);
