// The properties of objects as texts of an extraction: what the Properties palette shows, attributes, and what is known
// of the whole drawing.
#pragma once
#include "extract/extraction.h"
#include "objects/property_line.h"

class OdDbEntity;

std::vector<OdString> entityKindNames();  // of all objects that drawings may hold; blocks go by their own names
bool isTag(const PropertyName& name);     // of attributes
bool isOfFile(const PropertyName& name);  // its size, who has saved it and the like
std::vector<PropertyName> drawingPropertyNames();
void addPropertyNames(const OdDbEntity& object, std::vector<PropertyName>& names);

// Reads the wanted properties from the objects of one drawing.
class PropertyReader {
 public:
  PropertyReader(const std::vector<PropertyName>& wanted, const OdDbDatabase& drawing, const OdString& path);
  // With places among the wanted properties. The first text of each place counts.
  void read(const OdDbEntity& object, const std::function<void(size_t, const OdString&)>& take);
  // Some of these are numbers that are others where the object is shown.
  bool readsApart(const OdDbEntity& object, ObjectTypeRecord::Placing placing);
  const std::vector<std::pair<size_t, OdString>>& ofDrawing() const { return ofDrawing_; }  // the same for all objects

 private:
  using Lines = std::vector<std::pair<size_t, PropertyLine>>;  // with their places among the wanted ones
  const Lines& linesOf(const OdDbEntity& object);

  const std::vector<PropertyName>& wanted_;
  std::vector<std::pair<ObjectKind, Lines>> lines_;
  std::vector<std::pair<size_t, OdString>> ofDrawing_;
  std::unordered_map<std::wstring, size_t> tags_;  // wanted attributes
};
