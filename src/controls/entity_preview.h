// Shows one entity, fitted to the control.
#pragma once
#include "controls/view_control.h"

class CKvUiPreviewStatic : public ViewControl {
 public:
  void setEntity(std::unique_ptr<OdDbEntity> entity);  // null changes nothing
  void refresh() { Invalidate(); }
  void releaseGraphics() { clear(); }  // leaves the control grey until the next entity
};
