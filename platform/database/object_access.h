// Access to the internals of database objects. Internal to this folder.
#pragma once
#include "database/id_set.h"
#include "database/reactors.h"
#include "database/slot.h"

struct ForeignGroups;

// Data that only some objects have.
struct ObjectExtras {
  struct Links {  // belong to the id: kept when another object replaces this one
    ReactorList<OdDbObjectReactor> reactors;
    IdSet persistentReactors;
    OdDbObjectId dictionary;
  };
  Links links;
  OdResBufList xData;
  std::shared_ptr<const ForeignGroups> foreign;  // unknown groups from a file, written back when saving
};

struct ObjectAccess {
  static OdDbStub* slot(const OdDbObject& object) { return object.stub_; }
  static void setSlot(OdDbObject& object, OdDbStub* slot) { object.stub_ = slot; }
  static const ObjectExtras* extrasIfAny(const OdDbObject& object) { return object.extras_.get(); }
  static ObjectExtras& extras(const OdDbObject& object) { return object.extras(); }

  static std::unique_ptr<OdDbObject> keptState(const OdDbObject& object) { return object.keptState(); }
  static void restoreState(OdDbObject& object, const OdDbObject& kept);
  static void subAppended(OdDbObject& object) { object.subAppended(); }

  // The result of opening a newly added object, and of a failed open.
  static OpenedObject openFresh(OdDbStub* slot);
  static OpenedObject refused(OdResult status);
  // Called when the last writer closes an object: updates its derived data, then notifies the reactors.
  static void settle(OdDbStub* slot);
  static void notifyModified(OdDbStub* slot);

 private:
  template <class Call>
  static void notifyPersistentReactors(const OdDbObject& notifier, Call&& call);
  friend class OdDbObject;
};
