// Presets for rendering. Nothing renders yet by their values: drawings keep their names.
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
