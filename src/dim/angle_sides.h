// Sides of the angle that a dimension between two lines measures.
#pragma once
#include "geometry/point.h"

class AngularDimension;
class OdDb2LineAngularDimension;

struct AngleSides {
  OdGePoint3d vertex;
  OdGePoint3d ends[2];  // a point on each side, on the first and the second line
};
AngleSides sidesOf(const OdDb2LineAngularDimension& dimension);
OdGePoint3d vertexOf(const AngularDimension& dimension);
