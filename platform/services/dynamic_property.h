// Additional properties that modules define for the objects of a class. The Properties palette, quick selection and
// data extraction show them. Properties of OdDbDatabase are shown when nothing is selected, and get no object.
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
  kViewScale,  // layout units per drawing unit, or a ratio on paper
  kDistance,
  kArea,
  kAngle,          // radians, shown relative to ANGBASE
  kIncludedAngle,  // radians, shown as an absolute angle
  kYesNo,
  kChoice,  // the value is the index in valueNames()
  kName,    // the value is one of the names from namesIn()
  kColor,
  kColorNumber,
  kLayer,
  kLinetype,
  kLineweight,
  kPlotStyle,
  kMaterial,
  kHyperlink,
  kArrowhead,  // index in the list of arrowheads; 20 for a user-defined block
  kLampColor,
  kPoint,   // shown in the UCS
  kVector,  // shown in the UCS, without its origin
  kVertices,
};

class IDynamicProperty {
 public:
  virtual ~IDynamicProperty() = default;
  virtual OdString GetDisplayName() const = 0;
  virtual OdString GetDescription() const { return {}; }
  virtual int category() const { return -2; }  // negative categories are named by the palette
  virtual OdString GetCategoryName() const { return {}; }
  virtual int GetPropertyWeight() const { return 999; }  // sort order among the others

  virtual bool isEnabled(OdDbObjectId) const { return true; }
  virtual bool isReadOnly() const { return false; }
  virtual bool isEditable(const OdDbObject& /*object*/) const { return !isReadOnly(); }
  virtual bool hasParagraphs(const OdDbObject& /*object*/) const { return false; }
  virtual bool getValue(const OdDbObject* object, PropertyValue& value) const = 0;
  virtual bool setValue(OdDbObject* /*object, open for write*/, const PropertyValue&) { return false; }

  virtual PropertyKind kind() const { return PropertyKind::kText; }
  // For a choice: texts by index. For a colour: texts that are accepted besides colours.
  virtual std::vector<OdString> valueNames() const { return {}; }
  virtual std::vector<OdString> namesIn(const OdDbDatabase&) const { return {}; }
};

std::vector<OdString> yesAndNo();
// Converts a value to and from text as users read and type it, in the drawing's units. `names` are the texts for yes
// and no, or for the options of a choice.
OdString shownValue(PropertyKind kind, const PropertyValue& value, const std::vector<OdString>& names = {});
bool valueFromText(PropertyKind kind, const OdString& text, PropertyValue& value,
                   const std::vector<OdString>& names = {});
inline OdString shownValue(const IDynamicProperty& property, const PropertyValue& value) {
  return shownValue(property.kind(), value, property.valueNames());
}
inline bool valueFromText(const IDynamicProperty& property, const OdString& text, PropertyValue& value) {
  return valueFromText(property.kind(), text, value, property.valueNames());
}

// Provides properties that differ from object to object.
class IPropertySource {
 public:
  virtual ~IPropertySource() = default;
  virtual std::vector<std::unique_ptr<IDynamicProperty>> collectProperties(OdDbObjectId object) const = 0;
};

// Open the object, and lock its document while writing. They return false if that fails or the property refuses.
bool GetCurrentValueData(const IDynamicProperty& property, OdDbObjectId object, PropertyValue& value);
bool SetCurrentValueData(IDynamicProperty& property, OdDbObjectId object, const PropertyValue& value);

// Registry of the properties for each class, which it doesn't own. A class inherits the properties of its base classes;
// those of the nearest class come first.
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
