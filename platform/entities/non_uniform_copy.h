// What entity classes may bring for explodes of unequally scaled block references: copies that the class itself can't
// give. Registered with addX under the name "CKvNonUniformCopyPE".
#pragma once
#include "entities/entity.h"

class NonUniformCopy : public OdRxObject {
 public:
  // The new entities stand for the given one under the matrix; what could not be made goes to `failed`.
  virtual OdResult nonUniformCopy(const OdDbEntity* entity, const OdGeMatrix3d& matrix, OdDbEntityArray& copies,
                                  OdDbObjectIdArray& failed) = 0;
};
