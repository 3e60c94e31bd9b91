// What stands for an object whose class is not there: its data as it was read, to be written back unharmed.
#pragma once
#include "database/object.h"

struct ProxyContent {
  OdString dxfName, className, application;
  OdString standsFor;  // the type of its class, where the file itself holds a proxy
  int flags = 0;       // what may be done with it; 1 erase
  OdResBufList groups;
  std::vector<OdDbObjectId> parts;  // entities that belong to it
  bool isDerived = false;           // made from what others hold, for a file

  void write(OdDbDxfFiler& filer) const;
  void read(OdDbDxfFiler& filer);  // all groups that no base class took
};

// Both proxies, of entities and of other objects; also classes that stand for several kinds of one family.
class ProxyHolder {
 public:
  virtual ~ProxyHolder() = default;
  ProxyContent& proxyContent() { return proxy_; }
  const ProxyContent& proxyContent() const { return proxy_; }
  static const ProxyHolder* of(const OdDbObject& object);  // null for any other object
  static bool isHolder(const OdRxClass& type);

 private:
  ProxyContent proxy_;
};

const OdString& dxfNameOf(const OdDbObject& object);  // of a proxy: that of the class it stands for

class OdDbProxyObject final : public OdDbObject, public ProxyHolder {
  ODRX_CLASS(OdDbProxyObject, OdDbObject)
 public:
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
};
