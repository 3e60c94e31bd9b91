// Lets fields display object properties.
#include "database/object.h"
#include "editor/world_coordinates.h"
#include "objects/object_property.h"
#include "tables/upcalls.h"

bool fieldProperty(OdDbObjectId id, const OdString& name, OdValue& value) {
  const ScopedValue world(inWorldCoordinates, true);
  const auto object = open<OdDbObject>(id);
  const ObjectProperty* property = object ? findProperty(object->isA(), name) : nullptr;
  PropertyValue found;
  if (!property || !property->getValue(object.get(), found)) return false;
  if (const auto* number = std::get_if<double>(&found)) {
    value = OdValue(*number);
    const bool isAngle = property->kind() == PropertyKind::kAngle || property->kind() == PropertyKind::kIncludedAngle;
    value.setUnitType(isAngle                                       ? OdValue::kAngle
                      : property->kind() == PropertyKind::kArea     ? OdValue::kArea
                      : property->kind() == PropertyKind::kDistance ? OdValue::kDistance
                                                                    : OdValue::kUnitless);
  } else if (const auto* point = std::get_if<OdGePoint3d>(&found)) {
    value = OdValue(*point);
  } else if (property->kind() == PropertyKind::kWhole) {
    value = OdValue(int64_t(std::get<int>(found)));
  } else {
    value = OdValue(property->shownValue(found));
  }
  return true;
}
