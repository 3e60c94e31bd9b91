// Shows measured objects as filled areas or coloured copies until the command ends. The drawing itself isn't changed.
#pragma once
#include <memory>

#include "core/color.h"
#include "database/id.h"

class OdDbEntity;
class OdDbRegion;

class MeasuredShapes {
 public:
  enum Tint { kAdded, kSubtracted };

  MeasuredShapes() = default;
  ~MeasuredShapes();
  MeasuredShapes(const MeasuredShapes&) = delete;

  void show(const OdDbEntity& measured, Tint tint);  // replaces a previous highlighting of the object
  void keep(const OdDbEntity& outline);              // keeps a copy of a temporary object

 private:
  struct Shown {
    OdDbObjectId measured;
    std::unique_ptr<OdDbEntity> entity;
  };
  OdCmEntityColor colorFor(OdDbObjectId measured, Tint tint);
  void add(OdDbObjectId measured, std::unique_ptr<OdDbEntity> entity, OdCmEntityColor color);

  std::vector<Shown> shown_;
};
