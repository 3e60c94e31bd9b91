/*
 * Saves drawings in forked processes, so that a crash, a hang or a lack of memory ends the copy
 * and not this process. saveApart starts a process for everything that is due, then waits for
 * them. Through willWrite a process notes in shared memory which object it is at; if it fails,
 * doWithout reads that note and reduces the attempt for the next round. leaveOutWhatFailed applies
 * the reduced attempt to the drawing, so it has to run before the objects are written.
 */
#include "database/files/saved_apart.h"

#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "core/child_process.h"
#include "core/memory_left.h"
#include "database/block_record.h"
#include "database/dictionary.h"
#include "database/drawing_state.h"
#include "database/filer.h"
#include "database/header_variables.h"
#include "database/layout.h"

namespace {

// What the process that saves is at, for the one that waits.
struct Underway {
  const OdRxClass* kind = nullptr;  // null before the first object and behind the last
  OdDbObjectId object{};            // null before the first
};
Underway* underway = nullptr;
const SavingAttempt* attemptUnderway = nullptr;
unsigned secondsForObjects = 0;

SavingAttempt::Origin originOf(const OdDbStub& slot) {
  using enum SavingAttempt::Origin;
  // kAsInFile is tested first, so a slot with both flags counts as unchanged.
  return slot.is(OdDbStub::kAsInFile) ? kUnchanged : slot.is(OdDbStub::kFromFile) ? kFromFiles : kOwn;
}

// False: there is nothing left to do without.
bool doWithout(const Underway& failed, bool isCrash, SavingAttempt& attempt) {
  // No object was reached, so the preparation is dropped first. Each true result shrinks the
  // attempt, which is what ends the rounds in saveApart.
  if (!failed.object && std::exchange(attempt.isPrepared, false)) return true;
  const auto origin = failed.kind ? originOf(*failed.object.stub()) : SavingAttempt::kUnchanged;
  const auto leaveOut = [&] { return failed.kind && attempt.leftOut.emplace(origin, failed.kind).second; };
  const auto keepLess = [&] {
    const auto before = attempt.kept;
    attempt.kept = std::min(SavingAttempt::Kept(before + 1), SavingAttempt::kOwnAlone);
    return attempt.kept != before;
  };
  // Time and memory may have run out by what came before: nothing of the user's own goes for that.
  const bool isItself = isCrash || origin != SavingAttempt::kOwn;
  // After a crash at an object of the user's own, less is kept if that was still everything; the
  // next time its class goes. After a timeout there, the steps go down to kOwnAlone before the
  // class goes.
  return (attempt.kept == SavingAttempt::kAll && keepLess()) || (isItself && leaveOut()) || keepLess() || leaveOut();
}

bool isSaved(const SavedApart& one) {
  try {
    return one.save(one.attempt);
  } catch (...) {
    return false;
  }
}

// Negative when there can be no other process.
pid_t startSaving(unsigned mostSeconds, const SavedApart& one) {
  const pid_t parent = getpid(), process = isAside() ? _Fork() : fork();  // fork() would wait for locks of a crash
  if (process != 0) return process;
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  // The death signal isn't sent for a parent that was gone before prctl().
  if (getppid() != parent) _exit(1);
  workAside(mostSeconds, true), secondsForObjects = mostSeconds;
  keepToMemoryLeft();
  // _exit() skips the exit handlers and stream buffers inherited from the parent.
  _exit(isSaved(one) ? 0 : 1);
}

int statusOf(pid_t process) {
  int status = 1;
  // An interrupted wait goes on. After other errors status stays 1, which counts as a failure.
  while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
  }
  return status;
}

// A drawing is none without its tables, sheets and what these begin with.
bool isAlwaysThere(const OdDbStub& slot, const DrawingState& drawing) {
  const OdRxObject* object = slot.object;
  const auto* block = castTo<OdDbBlockTableRecord>(object);
  const OdDbObjectId id(const_cast<OdDbStub*>(&slot));
  const bool isInRoot = OdDbObjectId(slot.owner()) == drawing.namedObjects;
  return !slot.owner() || (isInRoot && castTo<OdDbDictionary>(object)) || (block && block->isLayout()) ||
         castTo<OdDbLayout>(object) || id == drawing.layerZero || id == drawing.byLayer || id == drawing.byBlock ||
         id == drawing.continuous;
}

bool isSymbol(const OdDbStub& slot) { return slot.object->isKindOf(OdDbSymbolTableRecord::desc()); }

// What stays needs what it refers to, what it consists of and where it lies: all that counts as the user's own then.
class Needed final : public OdDbDwgFiler {
 public:
  Needed(const DrawingState& drawing, SavingAttempt::Origin least) : drawing_(drawing), least_(least) {
    for (const HeaderValue& value : drawing.header)
      if (const auto* id = std::get_if<OdDbObjectId>(&value)) take(*id);
    for (const DimensionValue& value : drawing.dimensionValues)
      if (const auto* id = std::get_if<OdDbObjectId>(&value)) take(*id);
    drawing.slots.forEach([&](const OdDbStub& slot) {
      // Symbols and what is always there stay whatever their origin, so what they point to has to
      // stay too.
      if (!slot.isErased() && (originOf(slot) >= least || isSymbol(slot) || isAlwaysThere(slot, drawing))) look(slot);
    });
    while (!taken_.empty()) {
      const OdDbStub& slot = *taken_.back();
      taken_.pop_back(), look(slot);
    }
  }

 private:
  void look(const OdDbStub& slot) {
    // Writing the fields can fail here as in saving, so the object is noted for the process that
    // waits.
    willWrite(slot.object);
    isWhole_ =
        originOf(slot) >= least_ && !isAlwaysThere(slot, drawing_);  // others are there with whatever stays in them
    slot.object->dxfOutFields(*this);
    take(OdDbObjectId(slot.owner()));
    const auto* block = castTo<OdDbBlockTableRecord>(static_cast<const OdRxObject*>(slot.object));
    if (!isWhole_ || !block || block->isFromExternalReference()) return;
    for (OdDbObjectId id : block->newIterator()) take(id);
  }
  void take(OdDbObjectId id) {
    // Objects that already count as own end the walk, so it terminates in rings, too.
    if (!id.isResident() || originOf(*id.stub()) == SavingAttempt::kOwn) return;
    id.stub()->set(OdDbStub::kFromFile | OdDbStub::kAsInFile, false);
    taken_.push_back(id.stub());
  }
  void wrHardPointerId(OdDbObjectId id) override { take(id); }
  void wrSoftOwnershipId(OdDbObjectId id) override {
    if (isWhole_) take(id);
  }
  void wrHardOwnershipId(OdDbObjectId id) override { wrSoftOwnershipId(id); }

  const DrawingState& drawing_;
  const SavingAttempt::Origin least_;
  std::vector<const OdDbStub*> taken_;  // and not looked at yet
  bool isWhole_ = false;
};

}  // namespace

void saveApart(unsigned mostSeconds, std::span<SavedApart> all) {
  const size_t size = std::max<size_t>(1, all.size()) * sizeof(Underway);
  void* const shared = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  // Without shared memory a failure can't be located, so the first one is final.
  Underway* const places = shared == MAP_FAILED ? nullptr : static_cast<Underway*>(shared);
  const unsigned left = alarm(0);  // the time of this process stands still meanwhile
  for (bool isAnyDue = true; isAnyDue;) {
    isAnyDue = false;
    std::vector<pid_t> processes(all.size());
    for (size_t i = 0; i < all.size(); ++i) {
      if (all[i].state != SavedApart::kDue) continue;
      // Set before the fork, as the new process inherits the pointer, and blank again in each
      // round.
      if (places) underway = new (places + i) Underway;
      attemptUnderway = &all[i].attempt;
      processes[i] = startSaving(mostSeconds, all[i]);
      // Without a second process the drawing is saved in this one, with a single try.
      if (processes[i] < 0) all[i].state = isSaved(all[i]) ? SavedApart::kDone : SavedApart::kGivenUp;
    }
    for (size_t i = 0; i < all.size(); ++i) {
      if (processes[i] <= 0) continue;
      const int status = statusOf(processes[i]);
      const int signal = WIFSIGNALED(status) ? WTERMSIG(status) : 0;
      const bool isCrash = signal && signal != SIGALRM && signal != SIGKILL;  // time is over; the system lacks memory
      const bool isDue = status && places && doWithout(places[i], isCrash, all[i].attempt);
      all[i].state = !status ? SavedApart::kDone : isDue ? SavedApart::kDue : SavedApart::kGivenUp;
      isAnyDue |= isDue;
    }
  }
  alarm(left);
  underway = nullptr, attemptUnderway = nullptr;
  if (places) munmap(shared, size);
}

void willWrite(const OdDbObject* object) {
  if (!underway) return;
  // The alarm starts anew at the first object, so that time spent before it isn't taken from the
  // objects.
  if (object && !underway->kind) alarm(secondsForObjects);
  underway->kind = object ? object->isA() : nullptr;
  // Stays when null comes, as doWithout recognizes a failure before the first object by a null id.
  if (object) underway->object = object->objectId();
}

bool isPutStraight() { return !attemptUnderway || attemptUnderway->isPrepared; }

void leaveOutWhatFailed(const OdDbDatabase& drawing) {
  if (!attemptUnderway || attemptUnderway->isWhole()) return;
  const SavingAttempt& attempt = *attemptUnderway;
  const DrawingState& state = drawing.state();
  const auto leaveOut = [&](auto&& isOut) {
    std::vector<OdDbStub*> leftOut;  // each may be the owner of others
    state.slots.forEach([&](OdDbStub& slot) {
      if (!slot.isErased() && isOut(slot) && !isAlwaysThere(slot, state)) leftOut.push_back(&slot);
    });
    for (OdDbStub* slot : leftOut) slot->set(OdDbStub::kErased);
  };
  leaveOut([&](const OdDbStub& slot) {
    return std::ranges::any_of(attempt.leftOut, [&](const auto& group) {
      // A failure at a kFromFiles object leaves out its class among the unchanged objects and
      // those from files, but not among the user's own.
      return originOf(slot) <= group.first && slot.object->isKindOf(group.second);
    });
  });
  // The constructor does the work: it clears flags, so that needed objects count as own in the
  // next line. It runs after the first leaveOut, so that objects erased there aren't starting
  // points.
  if (attempt.kept != SavingAttempt::kOwnAlone) Needed(state, attempt.least());
  leaveOut([&](const OdDbStub& slot) { return originOf(slot) < attempt.least() && !isSymbol(slot); });
  // Needed has noted objects as well. The note has to be blank again, so that the alarm restarts
  // with the first object that is really written.
  if (underway) *underway = {};
}
