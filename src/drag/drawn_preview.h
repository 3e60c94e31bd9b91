// A drag preview drawn by a function, for previews that aren't a single object.
#pragma once
#include <functional>

#include "entities/entity.h"
#include "graphics/draw.h"

class DrawnPreview final : public OdDbEntity {
 public:
  explicit DrawnPreview(std::function<void(OdGiGeometry& geometry)> draw) : draw_(std::move(draw)) {}

 private:
  bool subWorldDraw(OdGiWorldDraw* draw) const override {
    draw_(draw->geometry());
    return true;
  }

  const std::function<void(OdGiGeometry&)> draw_;
};
