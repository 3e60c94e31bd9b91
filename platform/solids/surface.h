// Surfaces from other programs: a body and the data that describe how it was made. These data are removed when the body
// changes.
#pragma once
#include "database/proxy.h"
#include "solids/solid3d.h"

class OdDbSurface final : public OdDbBody, public ProxyHolder {
  ODRX_CLASS(OdDbSurface, OdDbBody)
 public:
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  void shapeChanged() override;
};
