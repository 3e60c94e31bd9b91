// The service "CLmDeepCloneEntity" in CLmSystem: copies objects without prompts. Implemented by the command module.
#pragma once
#include "database/id.h"
#include "geometry/matrix.h"
#include "services/system.h"

class SelectionSet;

class CLmDeepCloneEntity : public CLmUnknown {
 public:
  virtual bool deepClone(OdDbObjectId owner, const SelectionSet& objects, const OdGeMatrix3d& matrix) = 0;
};
