// Keeps texts and tables that show the area of an object in step with it, after the command that made them. This object
// hangs in the extension dictionary of the measured object and stands among its persistent reactors.
#pragma once
#include "database/follow_up.h"
#include "database/object.h"

class CKvAreaTableReactorData : public OdDbObject, public Follower {
  ODRX_CLASS(CKvAreaTableReactorData, OdDbObject)
 public:
  static constexpr wchar_t kDictionaryKey[] = L"TARN_AREATABLEDATA";

  // Null ids and known ones are passed over.
  void addLink(OdDbObjectId text, OdDbObjectId table);

  void followUp() override;
  bool isClonedAlong(bool) const override { return false; }  // nothing shows the area of a copy
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  void modified(const OdDbObject* notifier) override;
  void erased(const OdDbObject* notifier, bool erasing) override;

 private:
  OdDbObjectIdArray texts_;  // as read from a file: fields in them
  OdDbObjectIdArray cells_;  // fields of cells, as other programs name them
  OdDbObjectIdArray tables_;
};

// What shows the area of the object follows it from now on.
void linkToAreaTable(OdDbObjectId measured, OdDbObjectId text, OdDbObjectId table);
