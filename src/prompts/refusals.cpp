#include "prompts/refusals.h"

#include "editor/current_space.h"
#include "editor/output.h"
#include "windows/resources.h"

namespace {

constexpr Text onLockedLayer{25857, L"\n该对象在锁定的图层上。"};
constexpr Text notInWorkset{254661, L"\n此对象不在工作集中。"};
constexpr Text countOnLockedLayer{20757, L"\n有 %d 个在锁定的图层上。"};
constexpr Text countNotInWorkset{254662, L"\n有 %d 个不在工作集中。\n"};

bool refuse(bool refused, const Text& why) {
  if (refused) kvutPrintf(why);
  return refused;
}

bool isOutsideWorkset(OdDbObjectId id) { return lmutads::isRefEditting() && !lmutads::isObjInWorkset(id); }

int leaveOut(OdDbObjectIdArray& ids, bool (*isRefused)(OdDbObjectId), const Text& why) {
  const auto count = int(std::erase_if(ids, isRefused));
  if (count) kvutPrintf(why, count);
  return count;
}

}  // namespace

bool refuseLocked(OdDbObjectId id) { return refuse(lmutads::isObjLocked(id), onLockedLayer); }
bool refuseOutsideWorkset(OdDbObjectId id) { return refuse(isOutsideWorkset(id), notInWorkset); }

int leaveOutLocked(OdDbObjectIdArray& ids) { return leaveOut(ids, lmutads::isObjLocked, countOnLockedLayer); }
int leaveOutOutsideWorkset(OdDbObjectIdArray& ids) { return leaveOut(ids, isOutsideWorkset, countNotInWorkset); }
