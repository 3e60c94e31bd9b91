// Objects that depend on others note in modified() that something changed. They are brought up to date once, when the
// command ends and still within its undo step.
#pragma once
#include "database/id_set.h"

class OdDbDatabase;
class OdDbObject;

class Follower {
 public:
  virtual ~Follower() = default;
  virtual void followUp() = 0;  // open for write
};

// Objects that share something with the one they were copied from, and have to tell it so.
class SharingCopy {
 public:
  virtual ~SharingCopy() = default;
  // Open for write, complete with everything that came along.
  virtual void copiedFrom(const OdDbObject& source) = 0;
};

void followUpLater(OdDbObjectId follower);
void followUpNow(const OdDbDatabase* database);
IdSet exchangeFollowers(const OdDbDatabase& database, IdSet followers);  // returns those that wait now
void whenFollowed(void (*action)());                                     // once, when all are up to date
void tellWhenFollowed(std::wstring_view text, const OdString& name);     // all names in one line
// For followers: the object as it was before the command. Null when it hasn't changed, or nothing is kept for undo.
const OdDbObject* objectBeforeCommand(OdDbObjectId id);
bool isNewInCommand(OdDbObjectId id);
OdDbObjectIdArray changedInCommand(const OdDbDatabase& drawing);  // or made, not erased
