// What helps to see where one is: the grid of the current viewport, and the icon of its coordinate system.
#pragma once
#include "database/styles/view_values.h"
#include "graphics/drawable.h"
#include "graphics/view.h"

class OdDbViewport;
class OdDbViewportTableRecord;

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
  explicit UcsIcon(const OdGsView& view);                              // of the current viewport
  UcsIcon(const OdGsView& view, const OdDbViewportTableRecord& tile);  // of another one on the Model tab
  UcsIcon(const OdGsView& sheet, const OdDbViewport& viewport);        // of one that the sheet shows

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;

 private:
  OdGsView view_;
  ViewportValues settings_;
  OdGeMatrix3d system_;
  std::optional<OdGeMatrix3d> toSheet_;  // from the screen of the view
  bool isOfSheet_ = false;
};
