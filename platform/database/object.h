// The base of everything that a drawing stores. A free object belongs to its std::unique_ptr (or the stack) and works
// without a drawing; a stored one belongs to its drawing and is reached through open<T>(id).
#pragma once
#include <memory>

#include "core/resbuf.h"
#include "database/id.h"
#include "database/open.h"
#include "graphics/drawable.h"

class OdDbDatabase;
class OdDbDwgFiler;
class OdDbDxfFiler;
class OdDbObjectReactor;
struct ObjectExtras;

// A change with its own way back, for what would be too large to copy. swap() undoes it and, called again, redoes it.
class LoggedChange {
 public:
  virtual ~LoggedChange() = default;
  virtual void swap() = 0;
};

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
  virtual OdDbObjectId layerId() const { return {}; }           // of an entity; null for everything else
  virtual OdDbObjectId blockTableRecord() const { return {}; }  // of a block reference; null for everything else
  virtual bool isClonedAlong(bool /*toOtherDrawing*/) const { return true; }  // false: a copy of its owner lacks it
  bool isErased() const { return objectId().isErased(); }
  bool isWriteEnabled() const;  // always true for a free object

  // Every setter calls this first: it keeps the state for undo and tells the reactors. Throws when open for read only.
  void assertWriteEnabled();

  OdResult erase(bool erasing = true);  // false brings the object back; harmless without an id
  // The new object takes over id, handle, owner, place in the draw order and reactors. The result is then
  // eObjectToBeDeleted: this object is free from now on, and there as long as somebody has it open; erasing it is
  // harmless. With any other result nothing happened and the replacement stays the caller's.
  OdResult handOverTo(std::unique_ptr<OdDbObject>&& replacement, bool keepXData = true, bool keepExtDict = true);
  template <class T>
  OdResult handOverTo(std::unique_ptr<T>&& replacement, bool keepXData = true, bool keepExtDict = true) {
    std::unique_ptr<OdDbObject> plain = std::move(replacement);
    OdResult result = handOverTo(std::move(plain), keepXData, keepExtDict);
    replacement.reset(static_cast<T*>(plain.release()));
    return result;
  }

  void addReactor(OdDbObjectReactor* reactor) const;  // transient: no modification, no undo
  void removeReactor(OdDbObjectReactor* reactor) const;
  std::vector<OdDbObjectReactor*> reactors() const;
  void addPersistentReactor(OdDbObjectId id);
  void removePersistentReactor(OdDbObjectId id);
  const std::vector<OdDbObjectId>& persistentReactors() const;
  bool hasPersistentReactor(OdDbObjectId id) const;

  OdDbObjectId extensionDictionary() const;
  OdResult createExtensionDictionary();          // eAlreadyInDb when it exists
  OdResult releaseExtensionDictionary();         // removes an empty one
  void setExtensionDictionary(OdDbObjectId id);  // one that is there already; this object becomes its owner

  virtual OdResBufList xData(const OdString& application = {}) const;  // starts with 1001; empty = none
  virtual OdResult setXData(const OdResBufList& data);                 // 1001 alone removes the application's data

  bool hasFields() const;
  OdDbObjectId getField(const OdString& name = L"TEXT") const;
  OdResult setField(const OdString& name, std::unique_ptr<OdDbObject>&& field, OdDbObjectId& id);
  OdResult removeField(const OdString& name = L"TEXT");

  // The one stored form: data groups. Files, entity lists, filters and copies between drawings all come from it.
  // A class writes its base's fields, its subclass marker, then its own groups.
  virtual OdResult dxfOutFields(OdDbDxfFiler& filer) const;
  virtual OdResult dxfInFields(OdDbDxfFiler& filer);

  // The same groups, for those who collect what an object refers to.
  OdResult dwgOut(OdDbDwgFiler& filer) const;

 protected:
  friend struct ObjectAccess;  // the machinery behind open objects, undo and notifications

  void aboutToChange() final { assertWriteEnabled(); }
  // The body of most setters.
  template <class T, class V>
  void change(T& field, V&& value) {
    assertWriteEnabled();
    field = std::forward<V>(value);
  }
  // Announces a change like assertWriteEnabled(), with a way back of its own instead of a copy of the object.
  void assertWriteEnabled(std::unique_ptr<LoggedChange> change);

  // The object just got its id: parts that are stored on their own get theirs now.
  virtual void subAppended() {}
  virtual void subErase(bool /*erasing*/) {}
  // The last write of a changed object ends: derived data is settled here, before anybody is told.
  virtual void subClose() {}
  // Undo or redo put another state in place.
  virtual void restored() {}
  // What undo keeps and puts back: a copy, unless a class has parts that are stored on their own.
  virtual std::unique_ptr<OdDbObject> keptState() const;
  virtual void restoreState(const OdDbObject& kept);

  // Called on the objects whose ids stand in the notifier's persistent reactors. They may change the drawing.
  virtual void modified(const OdDbObject* /*notifier*/) {}
  virtual void erased(const OdDbObject* /*notifier*/, bool /*erasing*/) {}

 private:
  ObjectExtras& extras() const;
  void copyData(const OdDbObject& source);

  OdDbStub* stub_ = nullptr;
  // Reactors, extended data, extension dictionary: most objects have none.
  mutable std::unique_ptr<ObjectExtras> extras_;
};
