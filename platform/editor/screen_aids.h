// What helps to see where one is: the grid of the current viewport, and the icon of its coordinate system.
#pragma once
#include "graphics/drawable.h"

class OdDbViewportTableRecord;
class OdGsView;

class ScreenGrid final : public OdGiDrawable {
 public:
  explicit ScreenGrid(const OdGsView& view) : view_(view) {}

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;

 private:
  const OdGsView& view_;
};

class UcsIcon final : public OdGiDrawable {
 public:
  explicit UcsIcon(const OdGsView& view) : view_(view) {}
  UcsIcon(const OdGsView& view, const OdDbViewportTableRecord& tile) : view_(view), tile_(&tile) {}

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;

 private:
  const OdGsView& view_;
  const OdDbViewportTableRecord* tile_ = nullptr;  // else the current viewport
};
