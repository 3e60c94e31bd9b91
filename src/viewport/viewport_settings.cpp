#include "viewport/viewport_settings.h"

#include "database/styles/view_records.h"
#include "editor/views.h"
#include "entities/viewport.h"

void copyVportRecordToViewport(OdDbViewport& viewport, const OdDbAbstractViewTableRecord& record) {
  OdDbViewport::View view = viewport.view();
  const OdDbViewport::View& from = record.view();
  view.direction = from.direction;
  view.target = from.target;
  view.twist = from.twist;
  view.renderMode = from.renderMode;
  view.visualStyle = from.visualStyle;
  viewport.setView(view);
  viewport.setUcs(from.ucsOrigin, from.ucsXAxis, from.ucsYAxis);

  const auto* tile = castTo<OdDbViewportTableRecord>(&record);
  if (!tile) return;
  OdDbViewport::Settings settings = viewport.settings();
  settings.gridFlags = tile->settings().gridFlags;
  settings.gridSpacing = tile->settings().gridSpacing;
  settings.gridMajor = tile->settings().gridMajor;
  settings.gridOn |= tile->settings().gridOn;
  settings.snapOn |= tile->settings().snapOn;
  settings.iconAtOrigin |= tile->settings().iconAtOrigin;
  viewport.setSettings(settings);
}

HostStatus copyViewportViewData(OdDbViewport& destination, const OdDbViewport& source) {
  const auto* data = query<OdDbAbstractViewportData>(&destination);
  if (!data || data->setView(&destination, &source) || data->setUcs(&destination, &source) ||
      data->setProps(&destination, &source)) {
    return RTERROR;
  }
  destination.setTwistAngle(0);
  return RTNORM;
}

HostStatus copyViewportSettingsFromId(OdDbViewport& destination, OdDbObjectId id) {
  const auto source = open<OdDbViewport>(id);
  return source ? copyViewportViewData(destination, *source) : RTERROR;
}

HostStatus copyViewportSettingsFromNumber(OdDbViewport& destination, int source) {
  return copyViewportSettingsFromId(destination, kvedViewportIdFromNumber(source));
}
