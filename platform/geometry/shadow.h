// Projection of a line, arc, ellipse or NURBS curve onto a plane along its normal, with the same parameter.
#pragma once
#include "geometry/nurbs3d.h"
#include "geometry/planar_shape.h"

struct Shadow {
  PlanarShape shape;
  OdGeNurbsData data;  // of a NURBS curve, in plane coordinates

  Shadow(const OdGeCurve3d& curve, const OdGePlane& plane);
  Shadow(const Shadow&) = delete;  // `shape` points to `data`
};
