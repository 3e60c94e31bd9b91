#include "services/dynamic_property.h"

#include "database/object.h"
#include "editor/document.h"

DynamicProperties& DynamicProperties::instance() {
  static DynamicProperties& properties = *new DynamicProperties;  // outlives every module
  return properties;
}

template <class List>
static auto forClass(const List& list, const OdRxClass* type) {
  std::vector<decltype(list.front().object)> found;
  for (; type; type = type->parent()) {
    for (const auto& added : list) {
      if (added.type == type) found.push_back(added.object);
    }
  }
  return found;
}

std::vector<IDynamicProperty*> DynamicProperties::properties(const OdRxClass* type) const {
  return forClass(properties_, type);
}
std::vector<IPropertySource*> DynamicProperties::sources(const OdRxClass* type) const {
  return forClass(sources_, type);
}
void DynamicProperties::remove(const IDynamicProperty* property) {
  std::erase_if(properties_, [&](const auto& added) { return added.object == property; });
}
void DynamicProperties::remove(const IPropertySource* source) {
  std::erase_if(sources_, [&](const auto& added) { return added.object == source; });
}

bool GetCurrentValueData(const IDynamicProperty& property, OdDbObjectId id, PropertyValue& value) {
  if (!id) return property.getValue(nullptr, value);
  auto object = open<OdDbObject>(id);
  return object && property.getValue(object.get(), value);
}

bool SetCurrentValueData(IDynamicProperty& property, OdDbObjectId id, const PropertyValue& value) {
  if (!id) return property.setValue(nullptr, value);
  const KvAxDocLock lock(id);
  auto object = open<OdDbObject>(id, OdDb::kForWrite);
  return object && property.setValue(object.get(), value);
}
