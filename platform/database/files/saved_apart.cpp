#include "database/files/saved_apart.h"

#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "core/child_process.h"
#include "core/memory_left.h"
#include "database/block_record.h"
#include "database/drawing_state.h"

namespace {

// Of the process that saves; the other one sees what it was at.
const OdRxClass** underway = nullptr;
const SavingAttempt* attemptUnderway = nullptr;
unsigned secondsForObjects = 0;

const OdRxClass* anyEntity() { return OdRxClass::find(L"AcDbEntity"); }

// False: there is nothing left to do without.
bool doWithout(const OdRxClass* kind, SavingAttempt& attempt) {
  if (!kind && std::exchange(attempt.isPrepared, false)) return true;
  auto& leftOut = attempt.leftOut;
  if (const auto known = leftOut.find(kind); known != leftOut.end()) return !std::exchange(known->second, true);
  // Where a second kind fails, too, others would follow: what lies in a file needs no copy.
  const bool isSecond = !leftOut.empty(), isAllOut = leftOut.contains(anyEntity());
  if (kind && (!isSecond || isAllOut)) return leftOut[kind] = isAllOut, true;
  return !isAllOut && (leftOut[anyEntity()] = false, true);
}

bool isDone(unsigned mostSeconds, const std::function<bool()>& save) {
  const pid_t parent = getpid(), process = isAside() ? _Fork() : fork();  // fork() would wait for locks of a crash
  if (process < 0) return save();
  if (process == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != parent) _exit(1);
    workAside(mostSeconds), secondsForObjects = mostSeconds;
    keepToMemoryLeft();
    _exit(save() ? 0 : 1);
  }
  const unsigned left = alarm(0);  // the time of this one stands still meanwhile
  int status = 1;
  while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
  }
  alarm(left);
  return status == 0;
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
  void* const shared = mmap(nullptr, sizeof *underway, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) return isDone(mostSeconds, save);
  underway = static_cast<const OdRxClass**>(shared), attemptUnderway = &attempt;
  bool isSaved;
  do {
    *underway = nullptr;
    isSaved = isDone(mostSeconds, save);
  } while (!isSaved && doWithout(*underway, attempt));
  underway = nullptr, attemptUnderway = nullptr;
  munmap(shared, sizeof *underway);
  return isSaved;
}

void willWrite(const OdDbObject* object) {
  if (!underway) return;
  if (object && !*underway) alarm(secondsForObjects);
  *underway = object ? object->isA() : nullptr;
}

std::vector<OdDbObjectId> leftOutOfSaving(const OdDbDatabase& drawing) {
  std::vector<OdDbObjectId> ids;
  if (!attemptUnderway || attemptUnderway->isWhole()) return ids;
  const DrawingState& state = drawing.state();
  state.slots.forEach([&](OdDbStub& slot) {
    if (slot.isErased()) return;
    const auto isOut = [&](const auto& kind) {
      return slot.object->isKindOf(kind.first) && (kind.second || slot.is(OdDbStub::kAsInFile));
    };
    if (std::ranges::any_of(attemptUnderway->leftOut, isOut) && !isNeeded(slot, state)) ids.emplace_back(&slot);
  });
  return ids;
}
