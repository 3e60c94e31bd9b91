// The grid and the UCS icon, drawn on top of the views but not part of the drawing.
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
  explicit UcsIcon(const OdGsView& view);                              // for the current viewport
  UcsIcon(const OdGsView& view, const OdDbViewportTableRecord& tile);  // for another tiled viewport of the Model tab
  UcsIcon(const OdGsView& layout, const OdDbViewport& viewport);       // for a viewport on the sheet

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;

 private:
  OdGsView view_;
  ViewportValues settings_;
  OdGeMatrix3d system_;
  std::optional<OdGeMatrix3d> toLayout_;  // from the viewport's display coordinates to those of the sheet
  bool isOfLayout_ = false;
};
