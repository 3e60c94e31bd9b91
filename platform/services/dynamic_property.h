// Properties that modules add to what the objects of a class have themselves. The Properties palette, quick selection
// and data extraction show them. Those added to OdDbDatabase are shown when nothing is selected: they have no object.
#pragma once
#include <memory>
#include <variant>

#include "core/color.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbObject;

using PropertyValue = std::variant<std::monostate, bool, int, double, OdString, OdGePoint3d, OdCmColor>;

class IDynamicProperty {
 public:
  virtual ~IDynamicProperty() = default;
  virtual OdString GetDisplayName() const = 0;
  virtual OdString GetDescription() const { return {}; }
  virtual OdString GetCurrentValueName() const { return {}; }  // "ACAD_LAYER": its editor; empty: the value decides
  virtual int category() const { return -2; }                  // negative ones are named by the palette
  virtual OdString GetCategoryName() const { return {}; }
  virtual int GetPropertyWeight() const { return 999; }  // its place among the others

  virtual bool isEnabled(OdDbObjectId) const { return true; }
  virtual bool isReadOnly() const { return false; }
  virtual bool getValue(const OdDbObject* object, PropertyValue& value) const = 0;
  virtual bool setValue(OdDbObject* /*object, open for write*/, const PropertyValue&) { return false; }

  virtual std::vector<OdString> valueNames() const { return {}; }  // a choice; the value is the place in the list
  virtual bool hasDialog() const { return false; }
  virtual void runDialog() {}
};

// Properties that differ from object to object.
class IPropertySource {
 public:
  virtual ~IPropertySource() = default;
  virtual std::vector<std::unique_ptr<IDynamicProperty>> collectProperties(OdDbObjectId object) const = 0;
};

// Opens the object, and locks its document while it changes. False when that or the property fails.
bool GetCurrentValueData(const IDynamicProperty& property, OdDbObjectId object, PropertyValue& value);
bool SetCurrentValueData(IDynamicProperty& property, OdDbObjectId object, const PropertyValue& value);

// What was added to each class. Nothing is owned. A class has what its bases have, the nearest class first.
class DynamicProperties {
 public:
  static DynamicProperties& instance();
  void add(const OdRxClass* type, IDynamicProperty* property) { properties_.push_back({type, property}); }
  void add(const OdRxClass* type, IPropertySource* source) { sources_.push_back({type, source}); }
  void remove(const IDynamicProperty* property);
  void remove(const IPropertySource* source);
  std::vector<IDynamicProperty*> properties(const OdRxClass* type) const;
  std::vector<IPropertySource*> sources(const OdRxClass* type) const;

 private:
  template <class T>
  struct Added {
    const OdRxClass* type;
    T* object;
  };
  std::vector<Added<IDynamicProperty>> properties_;
  std::vector<Added<IPropertySource>> sources_;
};
