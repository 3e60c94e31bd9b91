#include "entities/proxy_entity.h"

#include "database/filer.h"

ODRX_DEFINE(OdDbProxyEntity, OdDbEntity, L"ACAD_PROXY_ENTITY")

OdResult OdDbProxyEntity::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  proxyContent().write(filer);
  return eOk;
}

OdResult OdDbProxyEntity::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  proxyContent().read(filer);
  return eOk;
}
