// Base class of everything that a drawing stores. An object outside a drawing is owned by a std::unique_ptr or the
// stack and needs no drawing. A stored object is owned by its drawing and accessed with open<T>(id).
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

// An undo entry with its own implementation, for objects that are too large to copy. swap() undoes the change and, when
// called again, redoes it.
class LoggedChange {
 public:
  virtual ~LoggedChange() = default;
  virtual void swap() = 0;
};

class OdDbObject : public OdGiDrawable {
  ODRX_DECLARE(OdDbObject)
 public:
  OdDbObject();
  OdDbObject(const OdDbObject& source);             // copies data and extended data, but not id, owner and reactors
  OdDbObject& operator=(const OdDbObject& source);  // the same; keeps its own id, owner and reactors
  ~OdDbObject() override;

  OdDbObjectId objectId() const { return OdDbObjectId(stub_); }
  OdDbObjectId ownerId() const;
  OdDbHandle handle() const { return objectId().handle(); }
  OdDbDatabase* database() const;
  virtual OdDbObjectId layerId() const { return {}; }           // only for entities; otherwise null
  virtual OdDbObjectId blockTableRecord() const { return {}; }  // only for block references; otherwise null
  virtual bool isClonedWithOwner(bool /*toOtherDrawing*/) const { return true; }  // false: not copied with its owner
  bool isErased() const { return objectId().isErased(); }
  bool isWriteEnabled() const;  // always true for an object outside a drawing

  // Every setter calls this first: it saves the state for undo and notifies the reactors. Throws if the
  // object is only open for read.
  void assertWriteEnabled();

  OdResult erase(bool erasing = true);  // false restores the object; no effect outside a drawing
  // Replaces this object by another one, which takes over id, handle, owner, draw order and reactors. On success the
  // result is eObjectToBeDeleted: this object no longer belongs to the drawing, and exists as long as it is open;
  // erasing it has no effect. With any other result nothing has changed, and the caller keeps the replacement.
  OdResult handOverTo(std::unique_ptr<OdDbObject>&& replacement, bool keepXData = true, bool keepExtDict = true);
  template <class T>
  OdResult handOverTo(std::unique_ptr<T>&& replacement, bool keepXData = true, bool keepExtDict = true) {
    std::unique_ptr<OdDbObject> plain = std::move(replacement);
    OdResult result = handOverTo(std::move(plain), keepXData, keepExtDict);
    replacement.reset(static_cast<T*>(plain.release()));
    return result;
  }

  void addReactor(OdDbObjectReactor* reactor) const;  // for observers in memory: not stored, not recorded for undo
  void removeReactor(OdDbObjectReactor* reactor) const;
  std::vector<OdDbObjectReactor*> reactors() const;
  void addPersistentReactor(OdDbObjectId id);
  void removePersistentReactor(OdDbObjectId id);
  const std::vector<OdDbObjectId>& persistentReactors() const;
  bool hasPersistentReactor(OdDbObjectId id) const;

  OdDbObjectId extensionDictionary() const;
  OdResult createExtensionDictionary();          // eAlreadyInDb if it exists
  OdResult releaseExtensionDictionary();         // removes it if it is empty
  void setExtensionDictionary(OdDbObjectId id);  // sets an existing one; this object becomes its owner

  virtual OdResBufList xData(const OdString& application = {}) const;  // starts with 1001; empty if there is none
  virtual OdResult setXData(const OdResBufList& data);                 // 1001 alone removes the application's data

  bool hasFields() const;
  OdDbObjectId getField(const OdString& name = L"TEXT") const;
  OdResult setField(const OdString& name, std::unique_ptr<OdDbObject>&& field, OdDbObjectId& id);
  OdResult removeField(const OdString& name = L"TEXT");

  // Write and read the object as DXF groups. This is the only serialisation: files, entity lists, filters and copies
  // between drawings are based on it. A class calls its base class, writes its subclass marker, then its own groups.
  virtual OdResult dxfOutFields(OdDbDxfFiler& filer) const;
  virtual OdResult dxfInFields(OdDbDxfFiler& filer);

  // Writes the same groups to a filer that collects the object's references.
  OdResult dwgOut(OdDbDwgFiler& filer) const;

 protected:
  friend struct ObjectAccess;  // access for the implementation of opening, undo and notifications

  void aboutToChange() final { assertWriteEnabled(); }
  // Implements most setters. Returns eOk, as they do.
  template <class T, class V>
  OdResult change(T& field, V&& value) {
    assertWriteEnabled();
    field = std::forward<V>(value);
    return eOk;
  }
  // Like assertWriteEnabled(), but with an undo entry of its own instead of a copy of the object.
  void assertWriteEnabled(std::unique_ptr<LoggedChange> change);

  // Called when the object was added to a drawing, to add the parts that are stored separately.
  virtual void subAppended() {}
  virtual void subErase(bool /*erasing*/) {}
  // Called when a changed object is closed, before the reactors are notified: update derived data here.
  virtual void subClose() {}
  // Called after undo or redo has restored another state.
  virtual void restored() {}
  // The state that undo saves and restores. By default a copy; overridden by classes with parts
  // that are stored separately.
  virtual std::unique_ptr<OdDbObject> keptState() const;
  virtual void restoreState(const OdDbObject& kept);

  // Called on the persistent reactors of `notifier`. They may change the drawing.
  virtual void modified(const OdDbObject* /*notifier*/) {}
  virtual void erased(const OdDbObject* /*notifier*/, bool /*erasing*/) {}

 private:
  ObjectExtras& extras() const;
  void copyData(const OdDbObject& source);

  OdDbStub* stub_ = nullptr;
  // Reactors, extended data and extension dictionary, allocated only if there are any.
  mutable std::unique_ptr<ObjectExtras> extras_;
};
