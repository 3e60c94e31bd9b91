// Properties as people see them: one line of the Properties palette, one entry of quick selection. A point is three of
// them, a list of vertices shows one vertex at a time. What the objects have themselves and what modules add to them
// looks the same here.
//
//   for (const CommonProperty& property : commonProperties({line, circle})) {
//     PropertyValue value;
//     if (property.read(*object, value)) kvutPrintf(L"%s: %s", property.name(), property.shown(value));
//   }
#pragma once
#include <map>
#include <memory>
#include <span>

#include "core/translation.h"
#include "objects/object_property.h"

// Objects of one kind have the same properties. References to external drawings are a kind of their own.
struct ObjectKind {
  const OdRxClass* type = nullptr;
  bool isExternal = false;
  bool operator==(const ObjectKind&) const = default;
};
ObjectKind kindOf(const OdDbObject& object);

// Which vertex of each list is meant: the first one, 0, of those that aren't named.
using ChosenVertices = std::map<const ObjectProperty*, int>;

class PropertyLine {
 public:
  // In the order of the palette.
  static std::vector<PropertyLine> of(const OdDbObject& object, const ChosenVertices& vertices = {});
  static std::vector<PropertyLine> ofDrawing();  // its settings: they have no object

  OdString name, categoryName;  // "Center X"; a category without a name of its own has the usual one
  int category = 0, weight = 0;
  PropertyKind kind = PropertyKind::kText;  // the parts of a point are distances
  int element = -1;                         // which part of a point or vertex
  int repeat = 0;                           // how many lines of that name a module has added before it
  const ObjectProperty* own = nullptr;      // null: added by a module

  bool read(const OdDbObject* object, PropertyValue& value) const;  // false: that object has no such line
  OdResult write(OdDbObject* object, const PropertyValue& value) const;
  bool isEditable(const OdDbObject* object) const;
  bool hasParagraphs(const OdDbObject& object) const;  // that text is edited in the drawing
  const IDynamicProperty& property() const { return *property_; }
  bool isPart() const { return element >= 0; }
  bool isNamedLike(const PropertyLine& other) const;  // in its category

 private:
  struct Collected;
  void add(IDynamicProperty& property, std::span<const PropertyLine> others, std::vector<PropertyLine>& lines) const;
  IDynamicProperty* asIn(const OdDbObject* object) const;  // null: it has none

  IDynamicProperty* property_ = nullptr;
  std::shared_ptr<IDynamicProperty> kept_;  // of a source
  std::shared_ptr<Collected> collected_;    // from it, for all of its lines
  int vertex_ = 0;
};

// The same line of objects of several kinds.
class CommonProperty {
 public:
  CommonProperty(ObjectKind kind, PropertyLine line) { lines_.push_back({kind, std::move(line)}); }

  const PropertyLine& line() const { return lines_.front().second; }
  ObjectKind kind() const { return lines_.front().first; }  // of the first of them
  const OdString& name() const { return line().name; }
  bool read(const OdDbObject& object, PropertyValue& value) const { return read(object, lineOf(object), value); }
  OdResult write(OdDbObject& object, const PropertyValue& value) const { return write(object, lineOf(object), value); }
  bool isEditable(const OdDbObject& object) const;
  // For many objects: with the line of their kind. The values are those of the first one's choices.
  bool read(const OdDbObject& object, const PropertyLine* line, PropertyValue& value) const;
  OdResult write(OdDbObject& object, const PropertyLine* line, const PropertyValue& value) const;
  OdString shown(const PropertyValue& value) const { return shownValue(line().kind, value, names()); }
  bool fromText(const OdString& text, PropertyValue& value) const {
    return valueFromText(line().kind, text, value, names());
  }
  // What may be chosen, in the order of lists; empty: anything may be typed.
  std::vector<OdString> choices(const OdDbDatabase& drawing) const;

  const PropertyLine* lineOf(ObjectKind kind) const;  // null for a kind that wasn't among the examples

  bool takeIn(ObjectKind kind, const std::vector<PropertyLine>& lines);  // false: that kind has no such line

 private:
  std::vector<OdString> names() const {
    return line().isPart() ? std::vector<OdString>() : line().property().valueNames();
  }
  const PropertyLine* lineOf(const OdDbObject& object) const {
    return lines_.size() == 1 ? &lines_.front().second : lineOf(kindOf(object));
  }
  std::vector<std::pair<ObjectKind, PropertyLine>> lines_;
};
// What all of them have; one object stands for its kind.
std::vector<CommonProperty> commonProperties(const OdDbObjectIdArray& examples, const ChosenVertices& vertices = {});

// Whether they look the same to users: numbers as the drawing shows them.
bool looksEqual(PropertyKind kind, const PropertyValue& a, const PropertyValue& b);
const Text& categoryLabel(int category);  // -12: "General"
