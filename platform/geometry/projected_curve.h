// Projection of a line, arc, ellipse or NURBS curve onto a plane along its normal, with the same parameter.
#pragma once
#include "geometry/nurbs3d.h"
#include "geometry/planar_shape.h"

struct ProjectedCurve {
  PlanarShape shape;
  OdGeNurbsData data;  // of a NURBS curve, in plane coordinates

  ProjectedCurve(const OdGeCurve3d& curve, const OdGePlane& plane);
  ProjectedCurve(const ProjectedCurve&) = delete;  // `shape` points to `data`
};
