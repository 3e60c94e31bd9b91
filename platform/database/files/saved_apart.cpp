#include "database/files/saved_apart.h"

#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>

#include "core/child_process.h"
#include "core/memory_left.h"
#include "database/block_record.h"
#include "database/drawing_state.h"

namespace {

using Clock = std::chrono::steady_clock;

// What the process that saves is at, for the one that waits.
struct Underway {
  const OdRxClass* kind = nullptr;  // null before the first object and behind the last
  OdDbObjectId object{};
  Clock::time_point first{}, since{};  // when that of the first object began, and of this one
};
Underway* underway = nullptr;
const SavingAttempt* attemptUnderway = nullptr;
unsigned secondsForObjects = 0;

const OdRxClass* anyEntity() { return OdRxClass::find(L"AcDbEntity"); }

using enum SavingAttempt::Extent;

SavingAttempt::Extent extentWith(const OdDbStub& slot) {
  return slot.is(OdDbStub::kAsInFile) ? kUnchanged : slot.is(OdDbStub::kFromFile) ? kFromFiles : kAll;
}

// At least without what failed. False: there is nothing left to do without.
bool doWithout(const Underway& failed, bool isCrash, SavingAttempt& attempt) {
  if (!failed.kind && std::exchange(attempt.isPrepared, false)) return true;
  auto& leftOut = attempt.leftOut;
  const auto needed = failed.kind ? extentWith(*failed.object.stub()) : kNone;
  const bool isLongest = Clock::now() - failed.since > failed.since - failed.first;  // than all others together
  // What lies in files needs no copy: it may be that much that took all time or memory.
  if (!failed.kind || (leftOut.empty() && needed != kUnchanged && !isCrash && !isLongest)) {
    auto& extent = leftOut[anyEntity()].extent;
    return extent != kFromFiles && (extent = extent == kUnchanged ? kFromFiles : kUnchanged, true);
  }
  auto& [extent, one] = leftOut[failed.kind];
  if (extent == kAll) return false;
  if (extent == kNone && (isCrash || (isLongest && needed != kUnchanged)))
    return extent = kOne, one = failed.object, true;
  extent = std::max(needed, SavingAttempt::Extent(extent + 1));
  // Where a second kind fails others would follow.
  const auto isKindOut = [](const auto& out) { return out.first != anyEntity() && out.second.extent > kOne; };
  if (std::ranges::count_if(leftOut, isKindOut) > 1)
    leftOut[anyEntity()].extent = kUnchanged;
  else
    leftOut.erase(anyEntity());
  return true;
}

bool isSaved(const std::function<bool()>& save) {
  try {
    return save();
  } catch (...) {
    return false;
  }
}

// Answers as waitpid does.
int statusOfSaving(unsigned mostSeconds, const std::function<bool()>& save) {
  const pid_t parent = getpid(), process = isAside() ? _Fork() : fork();  // fork() would wait for locks of a crash
  if (process < 0) return !isSaved(save);
  if (process == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != parent) _exit(1);
    workAside(mostSeconds, true), secondsForObjects = mostSeconds;
    keepToMemoryLeft();
    _exit(isSaved(save) ? 0 : 1);
  }
  const unsigned left = alarm(0);  // the time of this one stands still meanwhile
  int status = 1;
  while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
  }
  alarm(left);
  return status;
}

// A drawing is none without its tables, sheets and what these begin with.
bool isNeeded(const OdDbStub& slot, const DrawingState& drawing) {
  const auto* block = castTo<OdDbBlockTableRecord>(static_cast<const OdRxObject*>(slot.object));
  const OdDbObjectId id(const_cast<OdDbStub*>(&slot));
  return !slot.owner() || OdDbObjectId(slot.owner()) == drawing.namedObjects || (block && block->isLayout()) ||
         id == drawing.layerZero || id == drawing.byLayer || id == drawing.byBlock || id == drawing.continuous;
}

}  // namespace

bool saveApart(unsigned mostSeconds, SavingAttempt& attempt, const std::function<bool()>& save) {
  void* const shared = mmap(nullptr, sizeof(Underway), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) return !statusOfSaving(mostSeconds, save);
  attemptUnderway = &attempt;
  int status;
  do {
    underway = new (shared) Underway;
    status = statusOfSaving(mostSeconds, save);
  } while (status && doWithout(*underway, WIFSIGNALED(status) && WTERMSIG(status) != SIGALRM, attempt));
  underway = nullptr, attemptUnderway = nullptr;
  munmap(shared, sizeof(Underway));
  return !status;
}

void willWrite(const OdDbObject* object) {
  if (!underway) return;
  const auto now = Clock::now();
  if (object && !underway->kind) alarm(secondsForObjects), underway->first = now;
  underway->kind = object ? object->isA() : nullptr;
  if (object) underway->object = object->objectId(), underway->since = now;
}

std::vector<OdDbObjectId> leftOutOfSaving(const OdDbDatabase& drawing) {
  std::vector<OdDbObjectId> ids;
  if (!attemptUnderway || attemptUnderway->isPrepared) ids = blocksOfErased(drawing);
  if (!attemptUnderway || attemptUnderway->isWhole()) return ids;
  const DrawingState& state = drawing.state();
  state.slots.forEach([&](OdDbStub& slot) {
    if (slot.isErased()) return;
    const auto isOut = [&](const auto& kind) {
      const auto& [extent, one] = kind.second;
      return one.stub() == &slot || (extent >= extentWith(slot) && slot.object->isKindOf(kind.first));
    };
    if (std::ranges::any_of(attemptUnderway->leftOut, isOut) && !isNeeded(slot, state)) ids.emplace_back(&slot);
  });
  return ids;
}
