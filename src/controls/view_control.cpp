#include "controls/view_control.h"

#include "entities/entity.h"
#include "entities/picture.h"
#include "entities/spatial_index.h"
#include "windows/device_context.h"

ViewControl::ViewControl() = default;
ViewControl::~ViewControl() = default;

void ViewControl::show(std::unique_ptr<OdDbEntity> entity) {
  clear();
  add(std::move(entity));
}

void ViewControl::show(std::vector<std::unique_ptr<OdDbEntity>> entities) {
  clear();
  entities_ = std::move(entities);
  std::erase(entities_, nullptr);
  fit();
}

void ViewControl::replace(std::unique_ptr<OdDbEntity> entity) {
  if (!moved_ || !entity) return show(std::move(entity));
  clear();
  entities_.push_back(std::move(entity));
}

void ViewControl::add(std::unique_ptr<OdDbEntity> entity) {
  if (entity) entities_.push_back(std::move(entity));
  fit();
}

void ViewControl::clear() {
  entities_.clear();
  block_ = {};
  region_ = {};
  Invalidate();
}

void ViewControl::fit() {
  OdGeExtents3d all = block_.isNull() ? OdGeExtents3d() : extentsOf(block_);
  for (const auto& entity : entities_) {
    OdGeExtents3d box;
    if (entity->getGeomExtents(box) == eOk) all.addExt(box);
  }
  if (region_.isValid()) all = region_;
  const CRect room = GetClientRect();
  view_.setSize(std::max(room.Width(), 1), std::max(room.Height(), 1));
  if (all.isValid()) view_.zoomExtents(all.minPoint, all.maxPoint, margin);
  moved_ = false;
  Invalidate();
}

void ViewControl::fitTo(const OdGeExtents3d& region) {
  region_ = region;
  fit();
}

void ViewControl::lookFrom(const OdGeVector3d& direction) {
  const OdGePoint3d target = view_.target();
  const OdGeVector3d towards = direction.normal();
  const bool fromAbove = std::abs(towards.z) > 1 - 1e-9;
  const OdGeVector3d right = fromAbove ? OdGeVector3d::kXAxis : OdGeVector3d::kZAxis.crossProduct(towards).normal();
  view_.setView(target + towards, target, towards.crossProduct(right), view_.fieldWidth(), view_.fieldHeight());
  fit();
}

void ViewControl::OnPaint() {
  CPaintDC dc(*this);
  const CRect room = GetClientRect();
  dc.FillSolidRect(room, isEmpty() ? emptyBackground : background);
  if (isEmpty() || room.IsRectEmpty()) return;
  const uint32_t argb = 0xFF000000 | uint32_t(GetRValue(background)) << 16 | uint32_t(GetGValue(background)) << 8 |
                        uint32_t(GetBValue(background));
  OdArray<const OdGiDrawable*> drawables;
  for (const auto& entity : entities_) drawables.push_back(entity.get());
  PictureOptions options;
  options.background = argb;
  const Pixels picture = block_.isNull() ? quickPicture({view_, drawables, room.Width(), room.Height(), argb})
                                         : quickPicture({view_, block_, room.Width(), room.Height(), options});
  dc.DrawPicture(picture, CPoint{});
}

void ViewControl::OnSize(UINT type, int width, int height) {
  CStatic::OnSize(type, width, height);
  if (!moved_) return fit();
  view_.setSize(std::max(width, 1), std::max(height, 1));
  Invalidate();
}

// Mouse navigation ----------------------------------------------------------------------------------------------------

BOOL ViewControl::OnMouseWheel(int delta, CPoint at) {
  if (!(navigation & kZoom) || isEmpty()) return CStatic::OnMouseWheel(delta, at);
  view_.zoom(delta >= 0 ? 1.5 : 0.5);
  moved_ = true;
  Invalidate();
  return TRUE;
}

// Without navigation, the parent handles clicks.
void ViewControl::OnLButtonDown(UINT flags, CPoint at) {
  CStatic::OnLButtonDown(flags, at);
  startDrag(navigation & kOrbit ? kOrbit : kPan, at);
}

void ViewControl::OnLButtonUp(UINT flags, CPoint at) {
  CStatic::OnLButtonUp(flags, at);
  endDrag();
}

LRESULT ViewControl::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_MBUTTONDOWN) startDrag(kPan, pointFrom(lParam));
  if (message == WM_MBUTTONUP) endDrag();
  return CStatic::WindowProc(message, wParam, lParam);
}

void ViewControl::startDrag(int kind, CPoint at) {
  if (!(navigation & kind) || isEmpty()) return;
  dragging_ = kind;
  last_ = at;
  SetFocus();
  SetCapture();
}

void ViewControl::endDrag() {
  if (std::exchange(dragging_, kNone) != kNone) ReleaseCapture();
}

void ViewControl::OnMouseMove(UINT, CPoint at) {
  if (dragging_ == kNone) return;
  const int right = at.x - last_.x, down = at.y - last_.y;
  last_ = at;
  if (dragging_ == kPan) {
    view_.dolly(OdGeVector3d(-right, down, 0) * view_.pixelSize());
  } else {  // orbit: dragging across the control rotates by 180°
    const CRect room = GetClientRect();
    const double perPixel = OdaPI / std::max(std::min(room.Width(), room.Height()), 1);
    view_.orbit(-down * perPixel, right * perPixel);
  }
  moved_ = true;
  Invalidate();
}

void CKvEditDevice::showObjectInExtents(std::unique_ptr<OdDbEntity> object, const OdGePoint3d& min,
                                        const OdGePoint3d& max) {
  show(std::move(object));
  fitTo({min, max});
}
