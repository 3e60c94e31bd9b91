#include "database/proxy.h"

#include "database/filer.h"

ODRX_DEFINE(OdDbProxyObject, OdDbObject, L"ACAD_PROXY_OBJECT")

const ProxyHolder* ProxyHolder::of(const OdDbObject& object) {
  const bool isProxy = object.isA()->dxfName().starts_with(L"ACAD_PROXY_");
  return isProxy ? dynamic_cast<const ProxyHolder*>(&object) : nullptr;
}

void ProxyContent::write(OdDbDxfFiler& filer) const { filer.wrResBufs(groups); }

void ProxyContent::read(OdDbDxfFiler& filer) {
  groups.clear();
  while (filer.nextItemOfAnyClass()) filer.rdResBufs(groups);
}

OdResult OdDbProxyObject::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  proxyContent().write(filer);
  return eOk;
}

OdResult OdDbProxyObject::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  proxyContent().read(filer);
  return eOk;
}
