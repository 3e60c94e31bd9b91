// A point of an object whose files hold it in the object's plane. Until it moves they get back what they had: taken
// into space and back it would be another one after each saving.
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
