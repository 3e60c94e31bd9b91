// "CLmDeepCloneEntity" in CLmSystem: copies objects without asking anything. The command module brings it.
#pragma once
#include "database/id.h"
#include "geometry/matrix.h"
#include "services/system.h"

class SelectionSet;

class CLmDeepCloneEntity : public CLmUnknown {
 public:
  virtual bool deepClone(OdDbObjectId owner, const SelectionSet& objects, const OdGeMatrix3d& matrix) = 0;
};
