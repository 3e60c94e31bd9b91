#include "ucs/viewport_icons.h"

void changeIcons(const OdDbObjectIdArray& viewports, const std::function<void(ViewportValues&)>& change) {
  for (OdDbObjectId id : viewports) {
    withViewport(id, OdDb::kForWrite, [&](auto& viewport) {
      auto settings = viewport.settings();
      change(settings);
      viewport.setSettings(settings);
    });
  }
}

void setUcsIconOnViewports(int ucsicon, const OdDbObjectIdArray& viewports) {
  changeIcons(viewports, [ucsicon](auto& settings) {
    settings.iconOn = ucsicon & 1;
    settings.iconAtOrigin = ucsicon & 2;
  });
}
