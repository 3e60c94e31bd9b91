// Shows one entity, fitted to the control.
#pragma once
#include <memory>

#include "core/color.h"
#include "graphics/view.h"
#include "windows/controls.h"

class OdDbEntity;
class OdGsDevice;

class CKvUiPreviewStatic : public CStatic {
 public:
  CKvUiPreviewStatic();
  ~CKvUiPreviewStatic() override;

  void setEntity(std::unique_ptr<OdDbEntity> entity);  // null changes nothing
  void refresh();
  void releaseGraphics();  // leaves the control grey until the next entity
  COLORREF background = 0;

 protected:
  void OnPaint() override;
  void OnSize(UINT type, int width, int height) override;

 private:
  std::unique_ptr<OdDbEntity> entity_;
  std::unique_ptr<OdGsDevice> device_;
  OdGsView view_;
};
