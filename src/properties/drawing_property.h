// Settings of the drawing as rows of the Properties palette, shown while nothing is selected.
//
//   const DrawingProperties rows{{.name = {40104, L"Linetype scale"}, .category = -12, .kind = PropertyKind::kNumber,
//                                 .get = …, .set = …}};
#pragma once
#include <functional>

#include "core/translation.h"
#include "services/dynamic_property.h"

struct DrawingProperty {
  Text name{};
  int category = 0;  // negative ones have their names
  Text categoryName{};
  PropertyKind kind = PropertyKind::kText;
  Text choices{};                                                     // "First;Second"
  std::function<std::vector<OdString>(const OdDbDatabase&)> names{};  // of a kName
  std::function<bool()> isThere{}, isEditable{};                      // none: always
  std::function<bool(PropertyValue&)> get{};
  std::function<bool(const PropertyValue&)> set{};  // none: read-only
};

class DrawingProperties {
 public:
  DrawingProperties(std::initializer_list<DrawingProperty> rows);
};
