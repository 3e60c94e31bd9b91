#pragma once
#include "database/proxy.h"
#include "entities/entity.h"

// Stands for an entity whose class is not there. It keeps its layer, colour … and its data, but can't be drawn or
// moved.
class OdDbProxyEntity final : public OdDbEntity, public ProxyHolder {
  ODRX_CLASS(OdDbProxyEntity, OdDbEntity)
 public:
  int proxyFlags() const { return proxyContent().flags; }  // what may be done with it; 1 erase

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d&) override { return eProxyRefused; }
};
