// Properties as the user sees them: a PropertyLine is one line of the Properties palette or one entry of quick
// selection. A point has three lines; a list of vertices shows one vertex at a time. Built-in properties and those
// added by modules look the same.
//
//   for (const CommonProperty& property : commonProperties({line, circle})) {
//   PropertyValue value;
//   if (property.read(*object, value)) kvutPrintf(L"%s: %s", property.name(), property.shown(value));
//   }
#pragma once
#include <map>
#include <memory>
#include <span>

#include "core/translation.h"
#include "objects/object_property.h"

// Objects of the same kind have the same properties. External references are a kind of their own.
struct ObjectKind {
  const OdRxClass* type = nullptr;
  bool isExternal = false;
  bool operator==(const ObjectKind&) const = default;
};
ObjectKind kindOf(const OdDbObject& object);

// The selected vertex of each list; lists that aren't included show vertex 0.
using ChosenVertices = std::map<const ObjectProperty*, int>;

class PropertyLine {
 public:
  // In palette order.
  static std::vector<PropertyLine> of(const OdDbObject& object, const ChosenVertices& vertices = {});
  static std::vector<PropertyLine> ofDrawing();  // settings of the drawing, which belong to no object

  OdString name, categoryName;  // such as "Center X"; categoryName is empty for standard categories
  int category = 0, weight = 0;
  PropertyKind kind = PropertyKind::kText;  // kDistance for the coordinates of a point
  int element = -1;                         // index within a point or vertex; -1 for the whole property
  int repeat = 0;                           // index among lines of the same name that modules have added
  const ObjectProperty* own = nullptr;      // null if added by a module

  bool read(const OdDbObject* object, PropertyValue& value) const;  // false if the object has no such line
  OdResult write(OdDbObject* object, const PropertyValue& value) const;
  bool isEditable(const OdDbObject* object) const;
  bool hasParagraphs(const OdDbObject& object) const;  // multiline text, which is edited in the drawing
  const IDynamicProperty& property() const { return *property_; }
  bool isPart() const { return element >= 0; }
  bool isNamedLike(const PropertyLine& other) const;  // compares name and category

 private:
  struct Collected;
  void add(IDynamicProperty& property, std::span<const PropertyLine> others, std::vector<PropertyLine>& lines) const;
  IDynamicProperty* asIn(const OdDbObject* object) const;  // null if the object has no such property

  IDynamicProperty* property_ = nullptr;
  std::shared_ptr<IDynamicProperty> kept_;  // keeps property_ alive if it comes from a source
  std::shared_ptr<Collected> collected_;    // cache shared by all lines of a source
  int vertex_ = 0;
};

// A property that objects of several kinds have in common.
class CommonProperty {
 public:
  CommonProperty(ObjectKind kind, PropertyLine line) { lines_.push_back({kind, std::move(line)}); }

  const PropertyLine& line() const { return lines_.front().second; }
  ObjectKind kind() const { return lines_.front().first; }  // the first kind
  const OdString& name() const { return line().name; }
  bool read(const OdDbObject& object, PropertyValue& value) const { return read(object, lineOf(object), value); }
  OdResult write(OdDbObject& object, const PropertyValue& value) const { return write(object, lineOf(object), value); }
  bool isEditable(const OdDbObject& object) const;
  // For many objects: pass the result of lineOf() for their kind. Choices are numbered as for the first kind.
  bool read(const OdDbObject& object, const PropertyLine* line, PropertyValue& value) const;
  OdResult write(OdDbObject& object, const PropertyLine* line, const PropertyValue& value) const;
  OdString shown(const PropertyValue& value) const { return shownValue(line().kind, value, names()); }
  bool fromText(const OdString& text, PropertyValue& value) const {
    return valueFromText(line().kind, text, value, names());
  }
  // The available choices in list order; empty if any text can be entered.
  std::vector<OdString> choices(const OdDbDatabase& drawing) const;

  const PropertyLine* lineOf(ObjectKind kind) const;  // null if the kind wasn't among the examples

  bool takeIn(ObjectKind kind, const std::vector<PropertyLine>& lines);  // false if that kind has no such line

 private:
  std::vector<OdString> names() const {
    return line().isPart() ? std::vector<OdString>() : line().property().valueNames();
  }
  const PropertyLine* lineOf(const OdDbObject& object) const {
    return lines_.size() == 1 ? &lines_.front().second : lineOf(kindOf(object));
  }
  std::vector<std::pair<ObjectKind, PropertyLine>> lines_;
};
// The properties that all kinds have in common; one example object per kind is enough.
std::vector<CommonProperty> commonProperties(const OdDbObjectIdArray& examples, const ChosenVertices& vertices = {});

// Whether two values look equal to the user, with numbers rounded as the drawing displays them.
bool looksEqual(PropertyKind kind, const PropertyValue& a, const PropertyValue& b);
const Text& categoryLabel(int category);  // such as -12: "General"
