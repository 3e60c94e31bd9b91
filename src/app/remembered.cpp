#include "app/remembered.h"

#include "app/variable_store.h"

namespace {

KvGlobalVarManager& registered(const wchar_t* name, RememberedFor scope) {
  KvGlobalVarManager& store = KvGlobalVarManager::instance();
  store.registerVar(
      scope == RememberedFor::kProgram ? KvGlobalVarManager::kPerProcess : KvGlobalVarManager::kPerDocument, name);
  return store;
}

}  // namespace

void recall(const wchar_t* name, int& value) { KvGlobalVarManager::instance().getInt(name, value); }
void recall(const wchar_t* name, double& value) { KvGlobalVarManager::instance().getReal(name, value); }
void recall(const wchar_t* name, OdString& value) { KvGlobalVarManager::instance().getString(name, value); }
void recall(const wchar_t* name, OdGePoint3d& value) { KvGlobalVarManager::instance().getPoint(name, value); }
void recall(const wchar_t* name, OdGeVector3d& value) { KvGlobalVarManager::instance().getVector(name, value); }

void keep(const wchar_t* name, RememberedFor scope, int value) {
  // Other modules expect a short if the value fits.
  if (value == int16_t(value)) {
    registered(name, scope).setShort(name, value);
  } else {
    registered(name, scope).setInt(name, value);
  }
}
void keep(const wchar_t* name, RememberedFor scope, double value) { registered(name, scope).setReal(name, value); }
void keep(const wchar_t* name, RememberedFor scope, const OdString& value) {
  registered(name, scope).setString(name, value);
}
void keep(const wchar_t* name, RememberedFor scope, const OdGePoint3d& value) {
  registered(name, scope).setPoint(name, value);
}
void keep(const wchar_t* name, RememberedFor scope, const OdGeVector3d& value) {
  registered(name, scope).setVector(name, value);
}

std::any& objectOfDrawing(const wchar_t* name) {
  return KvGlobalVarManager::instance().getOrCreateObject<std::any>(KvGlobalVarManager::kPerDocument, name);
}
