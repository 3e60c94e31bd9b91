// Objects within block references and viewports, as they lie in the world.
#pragma once
#include <map>
#include <memory>

#include "entities/entity.h"

// The last object of the path as it lies in the world, outermost container first. What lies below an external reference
// goes by its handles there. Null when something is missing.
std::shared_ptr<const OdDbEntity> entityInWorld(OdDbObjectIdArray ids, const OdArray<OdDbHandle>& handles = {});
// Below an external reference objects go by their handles, each in the file that it lies in: these move over.
void splitXrefIdPath(OdDbObjectIdArray& ids, OdArray<OdDbHandle>& handles);
// What a reference showed is the drawing's own once that is bound: these move back.
class BoundContents {
 public:
  bool lead(OdDbObjectIdArray& ids, OdArray<OdDbHandle>& handles);  // false: no reference on the way has been bound

 private:
  std::map<OdDbObjectId, std::map<OdDbHandle, OdDbObjectId>> copies_;  // by their blocks and the handles there
};
// The file of the external reference that is inserted, as the drawing shows it now. Null for other blocks,
// and where another drawing stands in for it.
OdDbDatabase* fileShownBy(OdDbObjectId insert, const OdDbDatabase& drawing);
