// Properties of objects, as shown in the Properties palette. Quick selection, filters, data extraction and fields use
// them, too.
//
//   const ObjectProperty* length = findProperty(line->isA(), L"Length");
//   PropertyValue value;
//   if (length->getValue(line, value)) kvutPrintf(L"%s: %s", length->GetDisplayName(), length->shownValue(value));
//
// resources/object-properties.tsv defines their names, categories and choices; the ..._properties.cpp files in this
// folder define how they are read and written. A new class needs both.
#pragma once
#include "services/dynamic_property.h"

class ObjectProperty final : public IDynamicProperty {
 public:
  // How a property is read and written. Points are in WCS.
  struct Access {
    std::function<bool(const OdDbObject&, PropertyValue&)> get;      // false: the object has no such row
    bool isOptional = false;                                         // whether get() may return false
    std::function<OdResult(OdDbObject&, const PropertyValue&)> set;  // null: read-only
    std::function<bool(const OdDbObject&)> editable;                 // null: always
    // This and the following are only for lists of vertices.
    std::function<int(const OdDbObject&)> vertexCount;
    std::function<std::vector<double>(const OdDbObject&, int)> vertex;  // one number per elementNames()
    std::function<OdResult(OdDbObject&, int, const std::vector<double>&)> setVertex;
  };

  int id() const { return id_; }                  // known to callers
  const OdString& name() const { return name_; }  // "StartPoint"
  PropertyKind kind() const override { return kind_; }
  bool followsInZ() const { return isInPlane_ && isPointLike(); }         // z follows from x and y
  const std::vector<OdString>& elementNames() const { return choices_; }  // of points and vertices, such as "Start X"
  // The English name; element -1 is the whole property.
  const OdString& nameInAnyLanguage(int element) const { return english_[size_t(element + 1)]; }
  int coordinates() const { return coordinates_; }  // number of coordinates; further elements are widths etc.

  OdString GetDisplayName() const override { return shown_; }
  OdString GetDescription() const override { return description_; }
  int category() const override { return category_; }
  int GetPropertyWeight() const override { return weight_; }
  bool isEnabled(OdDbObjectId object) const override;
  bool isOptional() const { return access_.isOptional; }  // some objects of the class lack this row
  bool isReadOnly() const override { return !access_.set && !access_.setVertex; }
  bool isEditable(const OdDbObject& object) const override;
  bool getValue(const OdDbObject* object, PropertyValue& value) const override;
  bool setValue(OdDbObject* object, const PropertyValue& value) override { return change(*object, value) == eOk; }
  OdResult change(OdDbObject& object, const PropertyValue& value) const;
  std::vector<OdString> valueNames() const override;
  std::vector<OdString> namesIn(const OdDbDatabase& drawing) const override;

  int vertexCount(const OdDbObject& object) const { return access_.vertexCount ? access_.vertexCount(object) : 0; }
  std::vector<double> vertexAt(const OdDbObject& object, int index) const;  // in UCS
  OdResult changeVertex(OdDbObject& object, int index, size_t element, double value) const;

  OdString shownValue(const PropertyValue& value) const { return ::shownValue(*this, value); }
  bool valueFromText(const OdString& text, PropertyValue& value) const { return ::valueFromText(*this, text, value); }

 private:
  friend class ObjectProperties;
  bool isPointLike() const { return kind_ == PropertyKind::kPoint || kind_ == PropertyKind::kVector; }

  int id_ = 0, category_ = 0, weight_ = 0, coordinates_ = 0;
  PropertyKind kind_ = PropertyKind::kText;
  // The value is relative to the object's plane. Angles start at its X axis, but are shown relative to the UCS X axis;
  // the z of points can't be edited.
  bool isInPlane_ = false;
  OdString name_, shown_, description_;
  std::vector<OdString> choices_, choiceValues_, english_;
  Access access_;
};

// Properties of a class and its base classes, in palette order. A row replaces an inherited one of the same name.
const std::vector<const ObjectProperty*>& propertiesOf(const OdRxClass* type);
const ObjectProperty* findProperty(const OdRxClass* type, std::wstring_view name);  // null if there is none
const ObjectProperty* findProperty(const OdRxClass* type, int id);
OdString kindNameOf(const OdDbObject& object);  // such as "Line" or "External reference"
OdString kindNameOf(const OdRxClass* type);
std::vector<OdString> kindNames();  // all classes of objects that can exist on their own in a drawing, sorted
