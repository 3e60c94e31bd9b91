// The two sides of the angle that a dimension between two lines measures.
#pragma once
#include "geometry/point.h"

class AngularDimension;
class OdDb2LineAngularDimension;

struct AngleSides {
  OdGePoint3d vertex;
  OdGePoint3d ends[2];  // of the first and the second line: where its side of the angle is
};
AngleSides sidesOf(const OdDb2LineAngularDimension& dimension);
OdGePoint3d vertexOf(const AngularDimension& dimension);
