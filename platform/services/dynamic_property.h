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

enum class PropertyKind : uint8_t {
  kText,
  kWhole,
  kNumber,
  kDistance,
  kArea,
  kAngle,          // radians, shown from ANGBASE
  kIncludedAngle,  // radians, shown as they are
  kYesNo,
  kChoice,  // the value is the place in valueNames()
  kName,    // one of namesIn() a drawing; the value is a name
  kColor,
  kColorNumber,
  kLayer,
  kLinetype,
  kLineweight,
  kPlotStyle,
  kMaterial,
  kHyperlink,
  kArrowhead,  // the place in the list of arrowheads; 20 another block
  kLampColor,
  kPoint,   // in the UCS
  kVector,  // turned into the UCS
  kVertices,
};

class IDynamicProperty {
 public:
  virtual ~IDynamicProperty() = default;
  virtual OdString GetDisplayName() const = 0;
  virtual OdString GetDescription() const { return {}; }
  virtual int category() const { return -2; }  // negative ones are named by the palette
  virtual OdString GetCategoryName() const { return {}; }
  virtual int GetPropertyWeight() const { return 999; }  // its place among the others

  virtual bool isEnabled(OdDbObjectId) const { return true; }
  virtual bool isReadOnly() const { return false; }
  virtual bool isEditable(const OdDbObject& /*object*/) const { return !isReadOnly(); }
  virtual bool hasParagraphs(const OdDbObject& /*object*/) const { return false; }
  virtual bool getValue(const OdDbObject* object, PropertyValue& value) const = 0;
  virtual bool setValue(OdDbObject* /*object, open for write*/, const PropertyValue&) { return false; }

  virtual PropertyKind kind() const { return PropertyKind::kText; }
  // Of a choice: the value is the place in the list. Of a colour: texts that can stand for one.
  virtual std::vector<OdString> valueNames() const { return {}; }
  virtual std::vector<OdString> namesIn(const OdDbDatabase&) const { return {}; }
};

std::vector<OdString> yesAndNo();
// As users read and type a value, in the drawing's units. The names are those of yes and no, or of a choice.
OdString shownValue(PropertyKind kind, const PropertyValue& value, const std::vector<OdString>& names = {});
bool valueFromText(PropertyKind kind, const OdString& text, PropertyValue& value,
                   const std::vector<OdString>& names = {});
inline OdString shownValue(const IDynamicProperty& property, const PropertyValue& value) {
  return shownValue(property.kind(), value, property.valueNames());
}
inline bool valueFromText(const IDynamicProperty& property, const OdString& text, PropertyValue& value) {
  return valueFromText(property.kind(), text, value, property.valueNames());
}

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
