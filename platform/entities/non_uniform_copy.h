// Protocol extension for entity classes that can't represent non-uniform scaling: creates substitutes when a block
// reference with unequal scale factors is exploded. Registered with addX under the name "CKvNonUniformCopyPE".
#pragma once
#include "entities/entity.h"

class NonUniformCopy : public OdRxObject {
 public:
  // Creates entities that look like `entity` transformed by the matrix. Adds the ids of objects that can't be converted
  // to `failed`.
  virtual OdResult nonUniformCopy(const OdDbEntity* entity, const OdGeMatrix3d& matrix, OdDbEntityArray& copies,
                                  OdDbObjectIdArray& failed) = 0;
};
