// Elevation above the UCS plane and thickness of objects of any class.
#pragma once
#include <optional>
#include <set>

#include "entities/entity.h"

// nullopt if the class has no elevation; NaN if the object isn't parallel to the UCS.
std::optional<double> elevationOf(const OdDbEntity& entity);

// Changes elevation and thickness, and reports once per class what can't be changed.
class HeightChanges {
 public:
  // Only with byForce flattens objects that aren't parallel to the UCS.
  bool setElevation(OdDbEntity& entity, double elevation, bool byForce = false);
  bool setThickness(OdDbEntity& entity, double thickness);

 private:
  bool refuse(const OdDbEntity& entity, bool isThickness);
  std::set<std::pair<const OdRxClass*, bool>> refused_;
};
