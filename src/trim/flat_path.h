// Joins coplanar lines, arcs and polylines at their ends.
#pragma once
#include <optional>

#include "entities/entity.h"
#include "graphics/draw.h"

class FlatPath {
 public:
  explicit FlatPath(OdGiPolyline shape) : shape_(std::move(shape)) {}
  // Uses the coordinate system of the plane with this normal. Returns nullopt for other objects.
  static std::optional<FlatPath> of(const OdDbEntity& entity, const OdGeVector3d& normal);

  const OdGiPolyline& shape() const { return shape_; }
  void reverse();
  // False for lines and arcs, which take over the width of their neighbours unless it is set.
  bool hasWidths() const { return hasWidths_; }
  void setWidths(double start, double end);
  // Appends the piece at either end, reversed if necessary. Returns false if it doesn't fit. Closes the path if its
  // ends meet.
  bool join(FlatPath piece);

 private:
  OdGePoint2d first() const { return shape_.vertices.front().point; }
  OdGePoint2d last() const { return shape_.vertices.back().point; }

  OdGiPolyline shape_;
  bool hasWidths_ = true;
};
