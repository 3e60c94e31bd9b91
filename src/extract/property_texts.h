// Reads properties of objects as text: those of the Properties palette, attributes, and properties of the drawing.
#pragma once
#include "extract/extraction.h"
#include "objects/property_line.h"

class OdDbEntity;

std::vector<OdString> entityKindNames();  // without blocks, which are listed by name
bool isTag(const PropertyName& name);     // an attribute
std::vector<PropertyName> drawingPropertyNames();
void addPropertyNames(const OdDbEntity& object, std::vector<PropertyName>& names);

// Reads the wanted properties from the objects of one drawing.
class PropertyReader {
 public:
  PropertyReader(const std::vector<PropertyName>& wanted, const OdDbDatabase& drawing, const OdString& path);
  // Whether wanted properties depend on where the object is: coordinates, lengths, angles.
  bool readsGeometry(const OdDbEntity& object);
  // Calls take with the index of the wanted property. Only the first text for each index counts. `placed` is a copy of
  // the object as its block shows it, or the object itself; without it, geometry is left out.
  void read(const OdDbEntity& object, const OdDbEntity* placed,
            const std::function<void(size_t, const OdString&)>& take);
  const std::vector<std::pair<size_t, OdString>>& ofDrawing() const { return ofDrawing_; }  // properties of the drawing

 private:
  using Lines = std::vector<std::pair<size_t, PropertyLine>>;  // with the index of the wanted property
  const Lines& linesOf(const OdDbEntity& object);
  void read(const OdDbEntity& object, bool isGeometry, const std::function<void(size_t, const OdString&)>& take);

  const std::vector<PropertyName>& wanted_;
  std::vector<std::pair<ObjectKind, Lines>> lines_;
  std::vector<std::pair<size_t, OdString>> ofDrawing_;
  std::unordered_map<std::wstring, size_t> tags_;  // indices of wanted attributes
};
