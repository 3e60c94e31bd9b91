// A preview control that shows a single entity, zoomed to fit.
#pragma once
#include "controls/view_control.h"

class CKvUiPreviewStatic : public ViewControl {
 public:
  void setEntity(std::unique_ptr<OdDbEntity> entity);  // null is ignored
  void refresh() { Invalidate(); }
  void releaseGraphics() { clear(); }  // shows a grey area until the next entity is set
};
