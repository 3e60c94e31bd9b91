// Shapes that were measured show filled, or as a coloured copy, until the command is over. The drawing doesn't change.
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

  void show(const OdDbEntity& measured, Tint tint);  // takes the place of what showed it before
  void keep(const OdDbEntity& outline);              // of what isn't in the drawing for long

 private:
  struct Shown {
    OdDbObjectId measured;
    std::unique_ptr<OdDbEntity> entity;
  };
  OdCmEntityColor colorFor(OdDbObjectId measured, Tint tint);
  void add(OdDbObjectId measured, std::unique_ptr<OdDbEntity> entity, OdCmEntityColor color);

  std::vector<Shown> shown_;
};
