// Which coordinate system an object defines where it was picked.
#pragma once
#include <optional>

#include "geometry/matrix.h"

class OdDbEntity;

struct ObjectPick {
  OdGePoint3d point;                // WCS
  OdGeVector3d direction{0, 0, 1};  // of the line of sight through it
  int64_t marker = -1;              // of the part under it
  bool isReal = true;               // false: the object was named, not picked
};

// Nothing: the object defines none. Some say why.
std::optional<OdGeMatrix3d> getUcsFromEntity(const OdDbEntity& entity, const ObjectPick& pick);

// The Z axis runs along the object and points away from it at the end that was picked.
enum class ZAxisResult { kFailed, kFound, kUnsuitable };
ZAxisResult getZAxisUcsFromEntity(const OdDbEntity& entity, const ObjectPick& pick, OdGeMatrix3d& ucs);
