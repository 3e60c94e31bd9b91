/*
 * Keeps render presets in DXF by name alone: writing puts out group 90 and the name, and reading
 * takes the name and ignores the other groups. The second class inherits all of this.
 */
#include "database/styles/render_settings.h"

#include "database/filer.h"

ODRX_DEFINE(OdDbRenderSettings, OdDbObject, L"RENDERSETTINGS", L"SCENEOE")
ODRX_DEFINE(OdDbMentalRayRenderSettings, OdDbRenderSettings, L"MENTALRAYRENDERSETTINGS", L"SCENEOE")

OdResult OdDbRenderSettings::setName(const OdString& name) { return change(name_, name); }

OdResult OdDbRenderSettings::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbRenderSettings");
  filer.wrInt32(90, 1);
  filer.wrString(1, name_);
  return eOk;
}

OdResult OdDbRenderSettings::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbRenderSettings")) return eBadDxfSequence;
  bool isNamed = false;  // a later text group is the name of a preview image
  while (int group = filer.nextItem()) {
    // The exchange runs only for group 1. The first one finds the flag unset and supplies the
    // name; later ones find it set and leave the name alone.
    if (group == 1 && !std::exchange(isNamed, true)) name_ = filer.rdString();
  }
  return eOk;
}
