// What a partner's plan holds may crash, never end or grow without measure when it is written. A copy of unsaved work
// does without that.
#pragma once
#include <functional>
#include <set>
#include <span>

#include "database/id.h"

class OdDbDatabase;
class OdDbObject;

// How the next process tries it.
struct SavingAttempt {
  enum Origin { kUnchanged, kFromFiles, kOwn };  // as a file has it; changed since, or a copy of such; the user's own
  enum Kept { kAll, kChanged, kOwnWork, kOwnAlone };  // of those before the last what they need is there as well
  Kept kept = kAll;
  bool isPrepared = true;                                   // false: nothing is put straight before
  std::set<std::pair<Origin, const OdRxClass*>> leftOut{};  // besides: of which origin, and those before it, and kind
  Origin least() const { return Origin(std::min<int>(kept, kOwn)); }  // what is of it is there
  bool isWhole() const { return kept == kAll && leftOut.empty(); }
};

struct SavedApart {
  std::function<bool(const SavingAttempt& attempt)> save;  // in another process, which ends with this one
  SavingAttempt attempt{};                                 // the last one
  enum { kDue, kDone, kGivenUp } state = kDue;
};
// All at once, so that none waits for another; those that failed are tried again when all have ended. Each attempt has
// so many seconds, and as many again from the first object on.
void saveApart(unsigned mostSeconds, std::span<SavedApart> all);

// For whoever saves a drawing so, before anything looks at it. What is left out is gone in that process.
void leaveOutWhatFailed(const OdDbDatabase& drawing);
bool isPutStraight();  // before the drawing is written

// For whoever writes it: what comes next, and null behind the last object.
void willWrite(const OdDbObject* object);
