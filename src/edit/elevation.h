// How high objects lie over the XY plane of the UCS, and how thick they are, whatever their class.
#pragma once
#include <optional>
#include <set>

#include "entities/entity.h"

// Nothing where a class has no such value. An object that rises has NaN.
std::optional<double> elevationOf(const OdDbEntity& entity);

// Changes them, and tells once for each kind of object what can't be changed.
class HeightChanges {
 public:
  // Objects that rise are flattened only by force.
  bool setElevation(OdDbEntity& entity, double elevation, bool byForce = false);
  bool setThickness(OdDbEntity& entity, double thickness);

 private:
  bool refuse(const OdDbEntity& entity, bool isThickness);
  std::set<std::pair<const OdRxClass*, bool>> refused_;
};
