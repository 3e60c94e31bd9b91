// References of blocks that change their shape by parameters. Their marks are read; the parameters themselves can't be
// evaluated, so such a reference keeps the shape it was stored with.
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
  OdDbObjectId dynamicBlockTableRecord() const { return definition_; }   // what the user inserted
  OdDbObjectId anonymousBlockTableRecord() const { return anonymous_; }  // what it shows; null when unchanged

 private:
  OdDbObjectId definition_, anonymous_;
};

bool isDynamic(const OdDbBlockTableRecord& definition);
// The block that the user inserted: a changed reference of a dynamic one shows another.
OdDbObjectId insertedBlock(const OdDbBlockReference& reference);
// For one that got other contents: its parameters speak of objects that are gone, and notes of where they came from.
// Changed references keep what they show, and a line tells how many.
void makePlain(OdDbObjectId definition);
// On blocks whose contents are those of a file that isn't a drawing: the next version of it replaces them.
inline constexpr wchar_t noteOfImport[] = L"TARN_IMPORTED";
// The anonymous blocks that changed references of a dynamic block show.
OdDbObjectIdArray shownByDynamicReferences(OdDbObjectId definition);
