// What the machinery of a drawing does with its objects. For the sources of this folder.
#pragma once
#include "database/id_set.h"
#include "database/reactors.h"
#include "database/slot.h"

struct ForeignGroups;

// What only some objects have.
struct ObjectExtras {
  struct Links {  // belong to the id: they stay when another object takes its place
    ReactorList<OdDbObjectReactor> reactors;
    IdSet persistentReactors;
    OdDbObjectId dictionary;
  };
  Links links;
  OdResBufList xData;
  std::shared_ptr<const ForeignGroups> foreign;  // from a file: kept for the next one
};

struct ObjectAccess {
  static OdDbStub* slot(const OdDbObject& object) { return object.stub_; }
  static void setSlot(OdDbObject& object, OdDbStub* slot) { object.stub_ = slot; }
  static const ObjectExtras* extrasIfAny(const OdDbObject& object) { return object.extras_.get(); }
  static ObjectExtras& extras(const OdDbObject& object) { return object.extras(); }

  static std::unique_ptr<OdDbObject> keptState(const OdDbObject& object) { return object.keptState(); }
  static void restoreState(OdDbObject& object, const OdDbObject& kept);
  static void subAppended(OdDbObject& object) { object.subAppended(); }

  // An open of an object that just got its place, and one that failed.
  static OpenedObject openFresh(OdDbStub* slot);
  static OpenedObject refused(OdResult status);
  // The last write of a slot ends: first the object settles what it derives, then everybody who listens hears of it.
  static void settle(OdDbStub* slot);
  static void tellModified(OdDbStub* slot);

 private:
  template <class Call>
  static void tellPersistent(const OdDbObject& notifier, Call&& call);
  friend class OdDbObject;
};
