// Render presets. Only their names are stored; the renderer doesn't use their values.
#pragma once
#include "database/object.h"

class OdDbRenderSettings : public OdDbObject {
  ODRX_CLASS(OdDbRenderSettings, OdDbObject)
 public:
  const OdString& name() const { return name_; }
  OdResult setName(const OdString& name);
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  OdString name_;
};

class OdDbMentalRayRenderSettings : public OdDbRenderSettings {
  ODRX_CLASS(OdDbMentalRayRenderSettings, OdDbRenderSettings)
};
