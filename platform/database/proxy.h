// Proxies represent objects of unknown classes. They store the data as it was read and write it back unchanged.
#pragma once
#include "database/object.h"

struct ProxyContent {
  OdString dxfName, className, application;
  OdString standsFor;  // type of the represented class, if the file itself contains a proxy
  int flags = 0;       // permitted operations; 1 erase
  OdResBufList groups;
  std::vector<OdDbObjectId> parts;  // its subentities
  bool isDerived = false;           // created from another program's data for writing a file

  void write(OdDbDxfFiler& filer) const;
  void read(OdDbDxfFiler& filer);  // reads all groups that the base classes have left
  void becomePlainSurface();       // removes what describes how a surface was made
};

// Base of proxies for entities and other objects, and of classes that represent several related types.
class ProxyHolder {
 public:
  virtual ~ProxyHolder() = default;
  ProxyContent& proxyContent() { return proxy_; }
  const ProxyContent& proxyContent() const { return proxy_; }
  static const ProxyHolder* of(const OdDbObject& object);  // null if it isn't a proxy
  static bool isHolder(const OdRxClass& type);

 private:
  ProxyContent proxy_;
};

const OdString& dxfNameOf(const OdDbObject& object);  // for a proxy: that of the represented class

class OdDbProxyObject final : public OdDbObject, public ProxyHolder {
  ODRX_CLASS(OdDbProxyObject, OdDbObject)
 public:
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
};
