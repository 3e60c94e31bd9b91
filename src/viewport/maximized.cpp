#include "viewport/maximized.h"

#include "editor/views.h"
#include "entities/viewport.h"

OdDbObjectId maximizedViewport() {
  const auto viewport = lmutads::openCurViewPort(OdDb::kForRead);
  return viewport && viewport->isMaximized() ? viewport->objectId() : OdDbObjectId();
}
