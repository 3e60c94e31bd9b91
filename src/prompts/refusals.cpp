#include "prompts/refusals.h"

#include "database/symbol_names.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

constexpr Text onLockedLayer{25857, L"\n该对象在锁定的图层上。"};
constexpr Text notInWorkset{254661, L"\n此对象不在工作集中。"};
constexpr Text countOnLockedLayer{20757, L"\n有 %d 个在锁定的图层上。"};
constexpr Text badLetters{55223, L"图层名中包含无效的字符。\n\n图层名中不允许使用以下字符:\n"};

bool refuse(bool refused, const Text& why) {
  if (refused) kvutPrintf(why);
  return refused;
}

bool isOutsideWorkset(OdDbObjectId id) { return lmutads::isRefEditting() && !lmutads::isObjInWorkset(id); }

}  // namespace

bool refuseLocked(OdDbObjectId id) { return refuse(lmutads::isObjLocked(id), onLockedLayer); }
bool refuseOutsideWorkset(OdDbObjectId id) { return refuse(isOutsideWorkset(id), notInWorkset); }
bool mayChange(OdDbObjectId id) { return !refuseLocked(id) && !refuseOutsideWorkset(id); }

int leaveOutLocked(OdDbObjectIdArray& ids) {
  const auto count = int(std::erase_if(ids, lmutads::isObjLocked));
  if (count) kvutPrintf(countOnLockedLayer, count);
  return count;
}

bool refuseBadLetters(const OdString& name) {
  if (name.empty() || isValidSymbolName(name)) return false;
  KvUiMessageBox(nullptr, (OdString(badLetters) + L"< > \" : ; ? * | , = ` / \\").c_str(), MB_ICONEXCLAMATION);
  return true;
}
