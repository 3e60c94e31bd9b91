// What a partner's plan holds may crash, never end or grow without measure when it is written. A copy of unsaved work
// does without that.
#pragma once
#include <functional>
#include <map>

#include "database/id.h"

class OdDbDatabase;
class OdDbObject;

// How the next process tries it.
struct SavingAttempt {
  enum Extent { kNone, kOne, kUnchanged, kFromFiles, kAll };  // as a file has them; changed since or copied, too; all
  struct LeftOut {
    Extent extent = kNone;
    OdDbObjectId one{};
  };
  bool isPrepared = true;                         // false: nothing is put straight before
  std::map<const OdRxClass*, LeftOut> leftOut{};  // by their kinds
  bool isWhole() const { return leftOut.empty(); }
};

// Saves by one process after the other, which end with this one and change nothing here, until one says that it is
// done. Each has so many seconds, and as many again from the first object on. False: no attempt is left.
bool saveApart(unsigned mostSeconds, SavingAttempt& attempt, const std::function<bool()>& save);

// For whoever writes a drawing: what comes next, and null behind the last object.
void willWrite(const OdDbObject* object);
std::vector<OdDbObjectId> leftOutOfSaving(const OdDbDatabase& drawing);
