// Declares rows of the Properties palette for settings of the drawing, which are shown while nothing is selected.
//
//   const DrawingProperties rows{{.name = {40104, L"Linetype scale"}, .category = -12, .kind = PropertyKind::kNumber,
//                                 .get = …, .set = …}};
#pragma once
#include <functional>

#include "core/translation.h"
#include "services/dynamic_property.h"

struct DrawingProperty {
  Text name{};
  int category = 0;  // negative values are built-in categories with a name
  Text categoryName{};
  PropertyKind kind = PropertyKind::kText;
  Text choices{};                                                     // separated by semicolons: "First;Second"
  std::function<std::vector<OdString>(const OdDbDatabase&)> names{};  // choices for the kind kName
  std::function<bool()> isThere{}, isEditable{};                      // if empty, always true
  std::function<bool(PropertyValue&)> get{};
  std::function<bool(const PropertyValue&)> set{};  // if empty, the row is read-only
};

class DrawingProperties {
 public:
  DrawingProperties(std::initializer_list<DrawingProperty> rows);
};
