#include "ucs/viewport_icons.h"

#include "database/layout.h"
#include "editor/document.h"
#include "entities/viewport.h"

OdDbObjectIdArray viewportsOnScreen() {
  const OdDbDatabase* database = curDatabase();
  if (!database) return {};
  if (!database->tilemode()) {
    const auto layout = open<OdDbLayout>(database->currentLayoutId());
    return layout ? layout->getViewportArray() : OdDbObjectIdArray();
  }
  OdDbObjectIdArray tiles;
  for (OdDbObjectId id : database->getViewportTable()->newIterator()) {
    const auto tile = open<OdDbViewportTableRecord>(id);
    if (tile && equalNoCase(tile->getName(), L"*Active")) tiles.append(id);
  }
  return tiles;
}

void changeIcons(const OdDbObjectIdArray& viewports,
                 const std::function<void(OdDbViewportTableRecord::Settings&)>& change) {
  const auto apply = [&](auto& viewport) {
    auto settings = viewport.settings();
    change(settings);
    viewport.setSettings(settings);
  };
  for (OdDbObjectId id : viewports) {
    if (auto tile = open<OdDbViewportTableRecord>(id, OdDb::kForWrite)) apply(*tile);
    if (auto viewport = open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer)) apply(*viewport);
  }
}

void setUcsIconOnViewports(int ucsicon, const OdDbObjectIdArray& viewports) {
  changeIcons(viewports,
              [ucsicon](auto& settings) { settings.iconOn = ucsicon & 1, settings.iconAtOrigin = ucsicon & 2; });
}
