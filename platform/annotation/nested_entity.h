// Objects within block references and viewports, as they lie in the world.
#pragma once
#include <memory>

#include "entities/entity.h"

// A copy of the last object of the path, outermost container first. What lies below an external reference goes by its
// handles there. Null when something is missing.
std::unique_ptr<OdDbEntity> entityInWorld(OdDbObjectIdArray ids, const OdArray<OdDbHandle>& handles = {});
// The same object itself. In blocks that are scaled unevenly not every one has such a copy.
struct NestedObject {
  OdDbObjectId id;                         // null when something is missing
  OdGeMatrix3d toWorld, toWorldBefore;     // the command
  std::vector<const OdDbDatabase*> files;  // of the references around it
  bool isFileMissing = false;              // or unloaded
};
NestedObject nestedObject(const OdDbObjectIdArray& ids, const OdArray<OdDbHandle>& handles);
// Below an external reference objects go by their handles, each in the file that it lies in: these move over.
void splitXrefIdPath(OdDbObjectIdArray& ids, OdArray<OdDbHandle>& handles);
// The file of the external reference that is inserted, as the drawing shows it now. Null for other blocks.
OdDbDatabase* fileShownBy(OdDbObjectId insert, const OdDbDatabase& drawing);
