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
#include "database/layout.h"

namespace {

// What the process that saves is at, for the one that waits.
struct Underway {
  const OdRxClass* kind = nullptr;  // null before the first object and behind the last
  OdDbObjectId object{};
};
Underway* underway = nullptr;
const SavingAttempt* attemptUnderway = nullptr;
unsigned secondsForObjects = 0;

SavingAttempt::Origin originOf(const OdDbStub& slot) {
  using enum SavingAttempt::Origin;
  return slot.is(OdDbStub::kAsInFile) ? kUnchanged : slot.is(OdDbStub::kFromFile) ? kFromFiles : kOwn;
}

// False: there is nothing left to do without.
bool doWithout(const Underway& failed, bool isCrash, SavingAttempt& attempt) {
  using enum SavingAttempt::Origin;
  static const OdRxClass* entity = OdRxClass::find(L"AcDbEntity");
  if (!failed.kind && std::exchange(attempt.isPrepared, false)) return true;
  const auto leaveOut = [&](SavingAttempt::Origin origin, const OdRxClass* kind) {
    return kind && attempt.leftOut.emplace(origin, kind).second;
  };
  const SavingAttempt::Origin origin = failed.kind ? originOf(*failed.object.stub()) : kUnchanged;
  // Time and memory may have run out by what came before: nothing of the user's own goes for that.
  const bool isItself = isCrash || origin != kOwn;
  return leaveOut(kUnchanged, entity) || (isItself && leaveOut(origin, failed.kind)) ||
         leaveOut(kUnchanged, OdDbObject::desc()) || leaveOut(kFromFiles, entity) || leaveOut(origin, failed.kind) ||
         leaveOut(kFromFiles, OdDbObject::desc());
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
  if (getppid() != parent) _exit(1);
  workAside(mostSeconds, true), secondsForObjects = mostSeconds;
  keepToMemoryLeft();
  _exit(isSaved(one) ? 0 : 1);
}

int statusOf(pid_t process) {
  int status = 1;
  while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
  }
  return status;
}

// A drawing is none without its tables, sheets and what these begin with.
bool isNeeded(const OdDbStub& slot, const DrawingState& drawing) {
  const OdRxObject* object = slot.object;
  const auto* block = castTo<OdDbBlockTableRecord>(object);
  const OdDbObjectId id(const_cast<OdDbStub*>(&slot));
  const bool isInRoot = OdDbObjectId(slot.owner()) == drawing.namedObjects;
  return !slot.owner() || (isInRoot && castTo<OdDbDictionary>(object)) || (block && block->isLayout()) ||
         castTo<OdDbLayout>(object) || id == drawing.layerZero || id == drawing.byLayer || id == drawing.byBlock ||
         id == drawing.continuous;
}

}  // namespace

void saveApart(unsigned mostSeconds, std::span<SavedApart> all) {
  const size_t size = std::max<size_t>(1, all.size()) * sizeof(Underway);
  void* const shared = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  Underway* const places = shared == MAP_FAILED ? nullptr : static_cast<Underway*>(shared);
  const unsigned left = alarm(0);  // the time of this process stands still meanwhile
  for (bool isAnyDue = true; isAnyDue;) {
    isAnyDue = false;
    std::vector<pid_t> processes(all.size());
    for (size_t i = 0; i < all.size(); ++i) {
      if (all[i].state != SavedApart::kDue) continue;
      if (places) underway = new (places + i) Underway;
      attemptUnderway = &all[i].attempt;
      processes[i] = startSaving(mostSeconds, all[i]);
      if (processes[i] < 0) all[i].state = isSaved(all[i]) ? SavedApart::kDone : SavedApart::kGivenUp;
    }
    for (size_t i = 0; i < all.size(); ++i) {
      if (processes[i] <= 0) continue;
      const int status = statusOf(processes[i]);
      const bool isCrash = WIFSIGNALED(status) && WTERMSIG(status) != SIGALRM;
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
  if (object && !underway->kind) alarm(secondsForObjects);
  underway->kind = object ? object->isA() : nullptr;
  if (object) underway->object = object->objectId();
}

bool isPutStraight() { return !attemptUnderway || attemptUnderway->isPrepared; }

void leaveOutWhatFailed(const OdDbDatabase& drawing) {
  if (!attemptUnderway || attemptUnderway->isWhole()) return;
  std::vector<OdDbStub*> leftOut;  // each may be the owner of others
  drawing.state().slots.forEach([&](OdDbStub& slot) {
    const auto isOut = [&](const auto& group) {
      const bool isAny = group.second == OdDbObject::desc();  // others may need layers, styles and blocks
      return originOf(slot) <= group.first && slot.object->isKindOf(group.second) &&
             !(isAny && castTo<OdDbSymbolTableRecord>(static_cast<const OdRxObject*>(slot.object)));
    };
    if (!slot.isErased() && std::ranges::any_of(attemptUnderway->leftOut, isOut) && !isNeeded(slot, drawing.state()))
      leftOut.push_back(&slot);
  });
  for (OdDbStub* slot : leftOut) slot->set(OdDbStub::kErased);
}
