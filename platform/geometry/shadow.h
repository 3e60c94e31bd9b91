// A line, arc, ellipse or NURBS curve in space as it appears along the normal of a plane, with the same parameter.
#pragma once
#include "geometry/nurbs3d.h"
#include "geometry/planar_shape.h"

struct Shadow {
  PlanarShape shape;
  OdGeNurbsData data;  // of a NURBS curve, moved into the plane

  Shadow(const OdGeCurve3d& curve, const OdGePlane& plane);
  Shadow(const Shadow&) = delete;  // the shape points at the data
};
