// Updates objects that depend on others. They call followUpLater() from modified(), and are updated once, when the
// command ends and still within its undo step.
#pragma once
#include "database/id_set.h"

class OdDbDatabase;
class OdDbObject;

class Follower {
 public:
  virtual ~Follower() = default;
  virtual void followUp() = 0;  // called while open for write
};

// Implemented by objects that share data with the object they were copied from and have to register with it.
class SharingCopy {
 public:
  virtual ~SharingCopy() = default;
  // Called after cloning, while open for write and with all dependencies copied.
  virtual void copiedFrom(const OdDbObject& source) = 0;
};

void followUpLater(OdDbObjectId follower);
void followUpNow(const OdDbDatabase* database);
IdSet exchangeFollowers(const OdDbDatabase& database, IdSet followers);  // returns those that were waiting
void whenFollowed(void (*action)());                                     // called once, when all are updated
// For followers: the object before the command. Null if it is unchanged or undo isn't recorded.
const OdDbObject* objectBeforeCommand(OdDbObjectId id);
bool isNewInCommand(OdDbObjectId id);
OdDbObjectIdArray changedInCommand(const OdDbDatabase& drawing);  // created or restored; without erased objects
