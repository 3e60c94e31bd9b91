// What objects tell of themselves: the rows of the Properties palette, by which quick selection, filters, data
// extraction and fields work too.
//
//   const ObjectProperty* length = findProperty(line->isA(), L"Length");
//   PropertyValue value;
//   if (length->getValue(line, value)) kvutPrintf(L"%s: %s", length->GetDisplayName(), length->shownValue(value));
//
// resources/object-properties.tsv has their texts, categories and choices; what reads and writes them stands beside
// this file, by families of classes. A new class brings both.
#pragma once
#include "services/dynamic_property.h"

class ObjectProperty final : public IDynamicProperty {
 public:
  // What reads and writes a property. Points are in the WCS here.
  struct Access {
    std::function<bool(const OdDbObject&, PropertyValue&)> get;         // false: the object has no such row
    bool isOptional = false;                                            // get may answer false
    std::function<OdResult(OdDbObject&, const PropertyValue&)> set;     // none: read-only
    std::function<bool(const OdDbObject&)> editable;                    // none: always
    std::function<int(const OdDbObject&)> vertexCount;                  // the rest is for lists of vertices only
    std::function<std::vector<double>(const OdDbObject&, int)> vertex;  // one number for each of elementNames()
    std::function<OdResult(OdDbObject&, int, const std::vector<double>&)> setVertex;
  };

  int id() const { return id_; }                  // by which callers know it
  const OdString& name() const { return name_; }  // "StartPoint"
  PropertyKind kind() const override { return kind_; }
  bool followsInZ() const { return isInPlane_ && isPointLike(); }         // from X and Y
  const std::vector<OdString>& elementNames() const { return choices_; }  // of points and vertices: "Start X", …
  const OdString& nameInAnyLanguage(int element) const { return english_[size_t(element + 1)]; }  // -1: of the whole
  int coordinates() const { return coordinates_; }  // so many of them: behind those stand widths and the like

  OdString GetDisplayName() const override { return shown_; }
  OdString GetDescription() const override { return description_; }
  int category() const override { return category_; }
  int GetPropertyWeight() const override { return weight_; }
  bool isEnabled(OdDbObjectId object) const override;
  bool isOptional() const { return access_.isOptional; }  // some objects of the class have no such row
  bool isReadOnly() const override { return !access_.set && !access_.setVertex; }
  bool isEditable(const OdDbObject& object) const override;
  bool getValue(const OdDbObject* object, PropertyValue& value) const override;
  bool setValue(OdDbObject* object, const PropertyValue& value) override { return change(*object, value) == eOk; }
  OdResult change(OdDbObject& object, const PropertyValue& value) const;
  std::vector<OdString> valueNames() const override;
  std::vector<OdString> namesIn(const OdDbDatabase& drawing) const override;

  int vertexCount(const OdDbObject& object) const { return access_.vertexCount ? access_.vertexCount(object) : 0; }
  std::vector<double> vertexAt(const OdDbObject& object, int index) const;  // in the UCS
  OdResult changeVertex(OdDbObject& object, int index, size_t element, double value) const;

  OdString shownValue(const PropertyValue& value) const { return ::shownValue(*this, value); }
  bool valueFromText(const OdString& text, PropertyValue& value) const { return ::valueFromText(*this, text, value); }

 private:
  friend class ObjectProperties;
  bool isPointLike() const { return kind_ == PropertyKind::kPoint || kind_ == PropertyKind::kVector; }

  int id_ = 0, category_ = 0, weight_ = 0, coordinates_ = 0;
  PropertyKind kind_ = PropertyKind::kText;
  // An angle starts at the X axis of the object's plane, while users count it from that of the UCS. A point has no Z of
  // its own.
  bool isInPlane_ = false;
  OdString name_, shown_, description_;
  std::vector<OdString> choices_, choiceValues_, english_;
  Access access_;
};

// Of a class and its bases, in the order of the palette. A row with the name of an inherited one takes its place.
const std::vector<const ObjectProperty*>& propertiesOf(const OdRxClass* type);
const ObjectProperty* findProperty(const OdRxClass* type, std::wstring_view name);  // null: none
const ObjectProperty* findProperty(const OdRxClass* type, int id);
OdString kindNameOf(const OdDbObject& object);  // "Line", "External reference"
OdString kindNameOf(const OdRxClass* type);
std::vector<OdString> kindNames();  // of all objects that stand in drawings by themselves, sorted
