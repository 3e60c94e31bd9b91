#include "core/rxobject.h"

#include <map>

namespace {
// Sorted by name, so that iterating over the classes doesn't depend on the link order.
std::map<OdString, OdRxClass*, LessNoCase>& classes() {
  // Never freed, since static class objects are destroyed at program end.
  static auto* all = new std::map<OdString, OdRxClass*, LessNoCase>;
  return *all;
}
std::map<OdString, OdRxClass*, LessNoCase>& classesByDxfName() {
  static auto* all = new std::map<OdString, OdRxClass*, LessNoCase>;
  return *all;
}
}  // namespace

OdRxClass::OdRxClass(const wchar_t* name, OdRxClass* parent, Maker make, const wchar_t* dxfName,
                     const wchar_t* application, int proxyFlags)
    : name_(name), dxfName_(dxfName), application_(application), proxyFlags_(proxyFlags), parent_(parent), make_(make) {
  if (!classes().emplace(name_, this).second) throw OdError(eClassAlreadyRegistered);
  if (!dxfName_.empty()) classesByDxfName().emplace(dxfName_, this);
}

OdRxClass::~OdRxClass() {
  classes().erase(name_);
  auto at = classesByDxfName().find(dxfName_);
  if (at != classesByDxfName().end() && at->second == this) classesByDxfName().erase(at);
}

bool OdRxClass::isDerivedFrom(const OdRxClass* other) const {
  for (const OdRxClass* c = this; c; c = c->parent_) {
    if (c == other) return true;
  }
  return false;
}

std::unique_ptr<OdRxObject> OdRxClass::create() const { return make_ ? make_() : nullptr; }

void OdRxClass::addX(const OdRxClass* extensionClass, OdRxObject* extension) {
  delX(extensionClass);
  extensions_.push_back({extensionClass, extension});
}

void OdRxClass::delX(const OdRxClass* extensionClass) {
  std::erase_if(extensions_, [&](const Extension& e) { return e.type == extensionClass; });
}

OdRxObject* OdRxClass::getX(const OdRxClass* extensionClass) const {
  for (const OdRxClass* c = this; c; c = c->parent_) {
    for (const Extension& e : c->extensions_) {
      if (e.type == extensionClass) return e.object;
    }
  }
  return nullptr;
}

OdRxClass* OdRxClass::find(std::wstring_view name) {
  auto at = classes().find(name);
  return at == classes().end() ? nullptr : at->second;
}

OdRxClass* OdRxClass::findDxf(std::wstring_view dxfName) {
  auto at = classesByDxfName().find(dxfName);
  return at == classesByDxfName().end() ? nullptr : at->second;
}

OdRxClass* OdRxObject::desc() {
  static OdRxClass type(L"AcRxObject", nullptr);
  return &type;
}

OdRxObject* OdRxObject::queryX(const OdRxClass* type) const {
  if (!type) return nullptr;
  OdRxClass* own = isA();
  return own->isDerivedFrom(type) ? const_cast<OdRxObject*>(this) : own->getX(type);
}

OdString classNameFor(std::wstring_view cppName) {
  if (cppName.starts_with(L"Od")) return OdString(L"Ac") + OdString(cppName.substr(2));
  return cppName;
}
