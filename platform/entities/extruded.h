// Mixin for lines, arcs, points and other flat entities that have a normal and a thickness along it.
#pragma once
#include "entities/plane_image.h"

template <class Base>
class Extruded : public Base {
 public:
  double thickness() const override { return thickness_; }
  OdResult setThickness(double thickness) override {
    this->assertWriteEnabled();
    thickness_ = thickness;
    return eOk;
  }
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override {
    this->assertWriteEnabled();
    return unitNormal(normal, normal_) ? eOk : eInvalidInput;
  }

 protected:
  OdGeVector3d normal_{0, 0, 1};
  double thickness_ = 0;
};
