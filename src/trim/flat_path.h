// Lines, arcs and polylines of one plane, put together end to end.
#pragma once
#include <optional>

#include "entities/entity.h"
#include "graphics/draw.h"

class FlatPath {
 public:
  explicit FlatPath(OdGiPolyline shape) : shape_(std::move(shape)) {}
  // Seen against the normal, in its plane coordinates. Nothing for other objects.
  static std::optional<FlatPath> of(const OdDbEntity& entity, const OdGeVector3d& normal);

  const OdGiPolyline& shape() const { return shape_; }
  void reverse();
  // Lines and arcs have none of their own: they take those of their neighbour unless they are given some.
  bool hasWidths() const { return hasWidths_; }
  void setWidths(double start, double end);
  // At whichever end it fits, turned if need be. False when none does. The path closes when its ends meet.
  bool join(FlatPath piece);

 private:
  OdGePoint2d first() const { return shape_.vertices.front().point; }
  OdGePoint2d last() const { return shape_.vertices.back().point; }

  OdGiPolyline shape_;
  bool hasWidths_ = true;
};
