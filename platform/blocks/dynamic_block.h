// Dynamic blocks, whose references can have different shapes controlled by parameters. The parameters aren't evaluated,
// so a reference keeps the shape stored in the file.
#pragma once
#include "database/id.h"
#include "geometry/point.h"

class OdDbBlockReference;
class OdDbBlockTableRecord;

class OdDbDynBlockReference {
 public:
  explicit OdDbDynBlockReference(const OdDbBlockReference* reference);
  explicit OdDbDynBlockReference(OdDbObjectId reference);
  bool isDynamicBlock() const { return !definition_.isNull(); }
  OdDbObjectId dynamicBlockTableRecord() const { return definition_; }  // the block that the user has inserted
  // The block with the changed shape; null if it is unchanged.
  OdDbObjectId anonymousBlockTableRecord() const { return anonymous_; }

 private:
  OdDbObjectId definition_, anonymous_;
};

bool isDynamic(const OdDbBlockTableRecord& definition);
OdGePoint3dArray gripsOfDynamicBlock(OdDbObjectId definition);  // in block coordinates; empty for an ordinary block
// The block that the user has inserted. Changed references to a dynamic block refer to an anonymous one.
OdDbObjectId insertedBlock(const OdDbBlockReference& reference);
// Removes parameters and import notes from a block whose contents were replaced, since they refer to former objects.
// References with a changed shape keep it; their number is reported to the user.
void makePlain(OdDbObjectId definition);
// Extended data of blocks imported from a file that isn't a drawing. A new version of the file replaces their contents.
inline constexpr wchar_t noteOfImport[] = L"TARN_IMPORTED";
// Anonymous blocks used by changed references to a dynamic block.
OdDbObjectIdArray shownByDynamicReferences(OdDbObjectId definition);
// The definition and all anonymous blocks of the dynamic block that this one belongs to, without this one.
OdDbObjectIdArray otherVersionsOf(OdDbObjectId block);
