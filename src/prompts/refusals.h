// What commands say about objects that they can't take. Each function checks, tells, and answers whether it refused:
//
//   if (refuseLocked(id) || refuseOutsideWorkset(id)) continue;   // ask again
#pragma once
#include "core/text.h"
#include "database/id.h"

bool refuseLocked(OdDbObjectId id);          // its layer is locked
bool refuseOutsideWorkset(OdDbObjectId id);  // a reference is being edited, and this is no part of it
// Neither of the two, or the user reads why: what commands that change one object give to pickObject.
bool mayChange(OdDbObjectId id);
int leaveOutLocked(OdDbObjectIdArray& ids);  // takes them out, and says how many there were

bool refuseBadLetters(const OdString& name);  // in a message box: it has letters that no name may have
