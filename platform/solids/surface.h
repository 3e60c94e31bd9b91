// Surfaces as other programs store them: a body, and how it was made, which nobody knows once the body has changed.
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
