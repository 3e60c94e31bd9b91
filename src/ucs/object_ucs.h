// Derives a UCS from an object and the point where it was picked.
#pragma once
#include <optional>

#include "geometry/matrix.h"

class OdDbEntity;

struct ObjectPick {
  OdGePoint3d point;                // WCS
  OdGeVector3d direction{0, 0, 1};  // line of sight through the point
  int64_t marker = -1;              // of the part at the point
  bool isReal = true;               // false: specified by name, not picked
};

// nullopt if the object defines no UCS; some classes then print the reason.
std::optional<OdGeMatrix3d> getUcsFromEntity(const OdDbEntity& entity, const ObjectPick& pick);

// The UCS whose Z axis is tangent to the object at the picked end, pointing away from it.
enum class ZAxisResult { kFailed, kFound, kUnsuitable };
ZAxisResult getZAxisUcsFromEntity(const OdDbEntity& entity, const ObjectPick& pick, OdGeMatrix3d& ucs);
