#include "controls/entity_preview.h"

#include "entities/device.h"
#include "entities/entity.h"
#include "windows/device_context.h"

CKvUiPreviewStatic::CKvUiPreviewStatic() = default;
CKvUiPreviewStatic::~CKvUiPreviewStatic() = default;

void CKvUiPreviewStatic::setEntity(std::unique_ptr<OdDbEntity> entity) {
  if (!entity || !m_hWnd) return;
  if (!device_) {
    device_ = std::make_unique<OdGsDevice>(m_hWnd);
    device_->addView(&view_);
  }
  device_->setBackgroundColor(background);
  view_.eraseAll();
  entity_ = std::move(entity);
  view_.add(entity_.get());
  refresh();
}

void CKvUiPreviewStatic::refresh() { Invalidate(); }

void CKvUiPreviewStatic::releaseGraphics() {
  device_.reset();
  view_.eraseAll();
  Invalidate();
}

void CKvUiPreviewStatic::OnPaint() {
  constexpr COLORREF grey = 0x7D7D7D;
  CPaintDC(*this).FillSolidRect(GetClientRect(), grey);
  if (!device_) return;
  OdGeExtents3d extents;
  if (entity_->getGeomExtents(extents) == eOk) view_.zoomExtents(extents.minPoint, extents.maxPoint);
  device_->update();
}

void CKvUiPreviewStatic::OnSize(UINT type, int width, int height) {
  CStatic::OnSize(type, width, height);
  if (device_) device_->onSize(width, height);
}
