// Checks whether a command may use an object. If not, they print the reason and return true:
//
//   if (refuseLocked(id) || refuseOutsideWorkset(id)) continue;   // ask again
#pragma once
#include "core/text.h"
#include "database/id.h"

bool refuseLocked(OdDbObjectId id);  // the object is on a locked layer
// The object isn't part of the block reference that is being edited in place.
bool refuseOutsideWorkset(OdDbObjectId id);
// False, after a message, if either of the two applies. Can be passed to pickObject as `accepts`.
bool mayChange(OdDbObjectId id);
int leaveOutLocked(OdDbObjectIdArray& ids);  // removes objects on locked layers and reports their number

bool refuseBadLetters(const OdString& name);  // shows a message box if the name has invalid characters
