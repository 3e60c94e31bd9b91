// Access to objects within block references and viewports, transformed to world coordinates.
#pragma once
#include <map>
#include <memory>

#include "entities/entity.h"

// The object at the end of a path through block references and external references.
struct NestedObject {
  OdDbObjectId id;  // null if it doesn't exist any more
  OdGeMatrix3d toWorld, toWorldBefore;
  OdDbDatabase* file = nullptr;  // file of the innermost external reference
  bool isLoaded = true;          // false if that file is missing or unloaded
};
NestedObject atEndOfPath(OdDbObjectIdArray ids, const OdArray<OdDbHandle>& handles);

// The last object of a path that starts with the outermost container. Objects within an external reference are
// identified by their handles in its file. Null if an object is missing.
std::shared_ptr<const OdDbEntity> entityInWorld(OdDbObjectIdArray ids, const OdArray<OdDbHandle>& handles = {});
// Moves objects within an external reference from `ids` to `handles`, which contain their handles
// in the reference's file.
void splitXrefIdPath(OdDbObjectIdArray& ids, OdArray<OdDbHandle>& handles);
// The reverse after external references were bound: their contents belong to the drawing, so handles become ids again.
class BoundContents {
 public:
  bool remap(OdDbObjectIdArray& ids, OdArray<OdDbHandle>& handles);  // false if no reference in the path was bound

 private:
  std::map<OdDbObjectId, std::map<OdDbHandle, OdDbObjectId>> copies_;  // by block and original handle
};
// The file of an inserted external reference, as currently loaded in the drawing. Null for other blocks, and if the
// path leads to a substitute.
OdDbDatabase* fileShownBy(OdDbObjectId insert, const OdDbDatabase& drawing);
