// Updates texts and tables that show the area of an object when the object changes, even after the command that created
// them. This object is stored in the extension dictionary of the measured object and is one of its persistent reactors.
#pragma once
#include "database/follow_up.h"
#include "database/object.h"

class CKvAreaTableReactorData : public OdDbObject, public Follower, public SharingCopy {
  ODRX_CLASS(CKvAreaTableReactorData, OdDbObject)
 public:
  static constexpr wchar_t kDictionaryKey[] = L"TARN_AREATABLEDATA";

  // Ignores null ids and duplicates.
  void addLink(OdDbObjectId text, OdDbObjectId table);

  void followUp() override;
  void copiedFrom(const OdDbObject& source) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  void modified(const OdDbObject* notifier) override;
  void erased(const OdDbObject* notifier, bool erasing) override;

 private:
  OdDbObjectIdArray texts_;  // in files: their fields
  OdDbObjectIdArray cells_;  // fields of table cells, written by other programs
  OdDbObjectIdArray tables_;
};

// From now on, text and table are updated when the measured object changes.
void linkToAreaTable(OdDbObjectId measured, OdDbObjectId text, OdDbObjectId table);
