// A point that files store in the coordinate system of its object's plane. Keeps the stored value until the point
// changes, because converting it back and forth would alter it slightly on each save.
#pragma once
#include "geometry/point.h"

class PointInPlane : public OdGePoint3d {
 public:
  PointInPlane() = default;
  PointInPlane(const OdGePoint3d& inSpace) : OdGePoint3d(inSpace) {}
  PointInPlane(const OdGePoint3d& stored, const OdGeVector3d& normal);
  OdGePoint3d stored(const OdGeVector3d& normal) const;

 private:
  OdGePoint3d stored_;
};
