// The base of everything that a drawing stores. A free object belongs to its std::unique_ptr (or the stack) and works
// without a drawing; a stored one belongs to its drawing and is reached through open<T>(id).
#pragma once
#include <memory>

#include "core/resbuf.h"
#include "database/id.h"
#include "database/open.h"
#include "graphics/drawable.h"

class OdDbDatabase;
class OdDbField;
class OdDbFiler;
class OdDbDxfFiler;
class OdDbIdMapping;
class OdDbObjectReactor;
struct OdDbObjectExtras;

class OdDbObject : public OdGiDrawable {
  ODRX_DECLARE(OdDbObject)
 public:
  OdDbObject();
  OdDbObject(const OdDbObject& source);             // data and extended data; no id, owner, reactors
  OdDbObject& operator=(const OdDbObject& source);  // the same, into this object: id, owner and reactors stay
  ~OdDbObject() override;

  OdDbObjectId objectId() const { return OdDbObjectId(stub_); }
  OdDbObjectId ownerId() const;
  OdDbHandle handle() const { return objectId().handle(); }
  OdDbDatabase* database() const;
  bool isErased() const { return objectId().isErased(); }
  bool isWriteEnabled() const;  // always true for a free object

  // Every setter calls this first: it keeps the state for undo and tells the reactors. Throws when open for read only.
  void assertWriteEnabled();

  OdResult erase(bool erasing = true);  // false brings the object back; harmless without an id
  // The new object takes over id, handle, owner, place in the draw order and reactors. The old object comes back
  // free in `old`; with any result but eObjectToBeDeleted nothing happened.
  OdResult handOverTo(std::unique_ptr<OdDbObject>& replacement, std::unique_ptr<OdDbObject>& old, bool keepXData,
                      bool keepExtDict);

  void addReactor(OdDbObjectReactor* reactor);  // transient: no modification, no undo
  void removeReactor(OdDbObjectReactor* reactor);
  void addPersistentReactor(OdDbObjectId id);
  void removePersistentReactor(OdDbObjectId id);
  OdDbObjectIdArray persistentReactors() const;
  bool hasPersistentReactor(OdDbObjectId id) const;

  OdDbObjectId extensionDictionary() const;
  OdResult createExtensionDictionary();   // eAlreadyInDb when it exists
  OdResult releaseExtensionDictionary();  // removes an empty one

  OdResBufList xData(const OdString& application = {}) const;  // starts with 1001; empty = none
  OdResult setXData(const OdResBufList& data);                 // 1001 alone removes the application's data

  bool hasFields() const;
  OdDbObjectId getField(const OdString& name = L"TEXT") const;
  OdResult setField(const OdString& name, std::unique_ptr<OdDbField> field, OdDbObjectId& id);
  OdResult removeField(const OdString& name = L"TEXT");

  // The one stored form: data groups. Files, entity lists, filters and copies between drawings all come from it.
  // A class writes its base's fields, its subclass marker, then its own groups.
  virtual OdResult dxfOutFields(OdDbDxfFiler& filer) const;
  virtual OdResult dxfInFields(OdDbDxfFiler& filer);

 protected:
  friend class OdDbDatabase;
  friend class OpenedObject;
  friend struct ObjectAccess;

  virtual void subErase(bool /*erasing*/) {}
  virtual void subClose() {
  }  // when the last write of a changed object ends, before any notification: settle derived data

  // Called on the objects whose ids stand in the notifier's persistent reactors.
  virtual void modified(const OdDbObject* /*notifier*/) {}
  virtual void erased(const OdDbObject* /*notifier*/, bool /*erasing*/) {}

 private:
  OdDbStub* stub_ = nullptr;
  std::unique_ptr<OdDbObjectExtras> extras_;  // reactors, extended data, extension dictionary: most objects have none
};
