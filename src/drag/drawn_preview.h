// What a drag shows when it isn't a single object: a function draws it.
#pragma once
#include <functional>

#include "entities/entity.h"
#include "graphics/draw.h"

class DrawnPreview final : public OdDbEntity {
 public:
  explicit DrawnPreview(std::function<void(OdGiGeometry& geometry)> draw) : draw_(std::move(draw)) {}

 private:
  bool subWorldDraw(OdGiWorldDraw* draw) const override { return draw_(draw->geometry()), true; }

  const std::function<void(OdGiGeometry&)> draw_;
};
