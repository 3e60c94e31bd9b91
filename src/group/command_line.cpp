#include "group/command_line.h"

#include <unordered_set>

#include "core/wildcards.h"
#include "database/group.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "prompts/prompts.h"
#include "windows/resources.h"

using namespace GroupCore;

namespace {

constexpr Text askOption{22636,
                         L"输入编组选项\n[?/排序(O)/添加(A)/删除(R)/分解(E)/重命名(REN)/可选(S)/创建(C)] <创建>: "};
constexpr Text askGroupToRename{22637, L"\n输入要重命名的编组名或 [?]: "};
constexpr Text askGroup{22638, L"\n输入编组名或 [?]: "};
constexpr Text askNamesToList{22639, L"\n输入要列出的编组名 <*>: "};
constexpr Text listHeading{22640, L"定义的编组。                 可选\n"};
constexpr Text invalid{22641, L"*无效*"};
constexpr Text nothingSelected{22646, L"\n未选择对象，未创建编组。\n"};
constexpr Text askCount{22648, L"\n输入要重排的对象数目 (1 - %d): "};
constexpr Text askPlace{22649, L"\n输入对象的新位置编号 (0 - %d): "};
constexpr Text tooFewToOrder{22650, L"\n少于两个成员，不必排序。\n"};
constexpr Text askMember{22651, L"\n输入要重排的对象的位置编号 (0 - %d) 或\n[反转顺序(R)]: "};
constexpr Text reversed{22652, L"\n对象顺序已反转。\n"};
constexpr Text nothingChanged{22659, L"\n未选择任何对象。\n"};
constexpr Text descriptionLine{22660, L"\n说明: %s\n"};
constexpr Text undefined{22663, L"\n编组 %s 未定义。\n"};
constexpr Text yes{22664, L"是"};
constexpr Text no{22665, L"否"};
constexpr Text askNewNameText{22666, L"\n输入编组的新名称或 [?]: "};
constexpr Text placeOutOfRange{22667, L"\n必须是 0 到 %d 之间的值。"};
constexpr Text countOutOfRange{22670, L"\n需要 1 到 %d 之间的值。"};
constexpr Text exists{22671, L"编组 %s 已经存在。"};
constexpr Text askRedefine{22672, L"\n重新定义? <N> "};
constexpr Text isSelectable{22673, L"\n此编组可选。"};
constexpr Text isNotSelectable{22674, L"\n此编组不可选。"};
constexpr Text askChange{22675, L" 是否修改 [是(Y)/否(N)]? <Y> "};
constexpr Text askDescription{22676, L"输入编组的说明: "};
constexpr Keywords options{25012,
                           L"? Order Add Remove Explode REName Selectable Create "
                           L"_? Order Add Remove Explode REName Selectable Create"};
enum Option { kList = 1, kOrder, kAdd, kRemove, kExplode, kRename, kSelectable, kCreate };
constexpr Keywords orderOptions{25013, L"Reverse _Reverse"};

ANNOUNCE_COMMAND(CKvSubGroupCmd);

}  // namespace

bool refuseGroupName(const OdString& answer) {
  const bool byProgram = lmutads::isCalledLispOrArx();
  kvedPrompt(invalid);
  noteRefusal();
  if (byProgram || answer.starts_with(L'!')) kvedTerminalLsp();
  return !byProgram && answer.starts_with(L'!');
}

bool mayRedefineGroup(const OdArray<GroupInfo>& groups, const OdString& name) {
  if (!findGroup(groups, name)) return true;
  kvedPromptF(exists, name);
  bool redefine = false;
  return getYesNoByString(askRedefine, false, redefine) != RTCAN && redefine;
}

void CKvSubGroupCmd::readGroups() {
  groupList = collectGroups(curDatabase());
  for (const GroupInfo& group : groupList) recordGroupOrder(group.name, group.memberIds);
}

int CKvSubGroupCmd::execute() {
  readGroups();
  kvedInitGet(0, options);
  OdString word;
  const HostStatus status = kvedGetKword(askOption, word);
  if (status != RTNORM && status != RTNONE) return RTNORM;
  const int option = status == RTNONE ? int(kCreate) : chosenKeyword(options);
  if (option == kCreate) return create(), RTNORM;
  if (option == kList) return listGroups(true), RTNORM;
  if (chooseGroup(option == kRename ? askGroupToRename : askGroup) != RTNORM) return RTNORM;
  if (option == kOrder) order();
  if (option == kAdd || option == kRemove) changeMembers(option == kAdd);
  if (option == kExplode) explodeGroup();
  if (option == kRename) rename();
  if (option == kSelectable) changeSelectable();
  return RTNORM;
}

HostStatus CKvSubGroupCmd::listGroups(bool useCurrentList) {
  OdString pattern;
  const HostStatus status = kvedGetString(false, askNamesToList, pattern);
  if (status == RTCAN) return status;
  kvutPrintf(listHeading);
  if (!useCurrentList) readGroups();
  if (pattern.empty()) pattern = L"*";
  for (const GroupInfo& group : pattern.size() > 31 ? OdArray<GroupInfo>() : groupList) {
    if (group.anonymous || !kvutWcMatchEx(group.name, pattern)) continue;
    kvutPrintf(L"  %-32s%s\n", group.name, OdString(group.selectable ? yes : no));
    if (!group.description.empty()) kvutPrintf(L"%s\n", formatText(descriptionLine, group.description));
  }
  return status;
}

HostStatus CKvSubGroupCmd::chooseGroup(const OdString& prompt) {
  for (;;) {
    OdString name;
    if (HostStatus status = kvedGetString(false, prompt, name); status != RTNORM) return status;
    if (name.empty()) return RTCAN;
    const GroupInfo* group = findGroup(groupList, name);
    if (group) return currentGroup = *group, RTNORM;
    if (name == L"?") {
      listGroups(true);
    } else if (!isValidGroupName(name)) {
      if (refuseGroupName(name)) return RTCAN;
    } else {
      kvutPrintf(undefined, name.upper());
      noteRefusal();
    }
  }
}

HostStatus CKvSubGroupCmd::askNewName(OdString& name) {
  for (;;) {
    kvedInitGet(kNoEnter);
    if (kvedGetString(false, askGroup, name) != RTNORM) return RTCAN;
    if (name == L"*") return RTNORM;
    if (name == L"?") {
      listGroups(true);
    } else if (isValidGroupName(name)) {
      name = name.upper();
      return mayRedefineGroup(groupList, name) ? RTNORM : RTCAN;
    } else if (refuseGroupName(name)) {
      return RTCAN;
    }
  }
}

void CKvSubGroupCmd::create() {
  GroupInfo group;
  if (askNewName(group.name) != RTNORM) return;
  if (kvedGetString(true, askDescription, group.description) != RTNORM) return;
  SelectionSet chosen;
  const HostStatus status = kvedSSGet(L":L:R", chosen);
  if (status == RTCAN) return;
  if (status != RTNORM) return kvutPrintf(nothingSelected);
  group.memberIds = chosen.ids();
  group.anonymous = group.name == L"*";
  group.selectable = isDefaultSelectable();
  createGroup(group, true);
}

void CKvSubGroupCmd::changeMembers(bool adding) {
  if (!adding && currentGroup.memberIds.isEmpty()) return;
  OdDbObjectIdArray members = currentGroup.memberIds, added, removed;
  {
    // A pick shall take out single objects, whatever other groups they are in.
    OdDbObjectIdArray overlapping;
    const std::unordered_set<OdDbObjectId> own(members.begin(), members.end());
    for (const GroupInfo& group : adding ? OdArray<GroupInfo>() : groupList) {
      if (std::ranges::any_of(group.memberIds, [&](OdDbObjectId id) { return own.contains(id); }))
        overlapping.append(group.objectId);
    }
    const SingleMembers single(overlapping);
    if (selectGroupMembers(members, added, removed, adding) != RTNORM) return;
  }
  if (added.isEmpty() && removed.isEmpty()) return kvutPrintf(nothingChanged);
  auto group = open<OdDbGroup>(currentGroup.objectId, OdDb::kForWrite);
  if (!group) return;
  applyRecordedOrder(currentGroup.name, members);
  recordGroupOrder(currentGroup.name, members);
  group->clear();
  group->append(members);
}

HostStatus CKvSubGroupCmd::rename() {
  for (;;) {
    OdString name;
    kvedInitGet(kNoEnter);
    if (HostStatus status = kvedGetString(false, askNewNameText, name); status != RTNORM) return status;
    if (name == L"?") {
      listGroups(true);
      continue;
    }
    const bool unnamed = name == L"*";
    if (!unnamed && !isValidGroupName(name)) {
      if (refuseGroupName(name)) return RTCAN;
      continue;
    }
    if (findGroup(groupList, name)) return RTNORM;
    if (auto group = open<OdDbGroup>(currentGroup.objectId, OdDb::kForWrite)) {
      unnamed ? group->setAnonymous() : group->setName(name.upper());
    }
    return RTNORM;
  }
}

void CKvSubGroupCmd::changeSelectable() {
  kvutPrintf(currentGroup.selectable ? isSelectable : isNotSelectable);
  bool change = true;
  if (getYesNoByString(askChange, true, change) == RTCAN || !change) return;
  if (auto group = open<OdDbGroup>(currentGroup.objectId, OdDb::kForWrite))
    group->setSelectable(!group->isSelectable());
}

void CKvSubGroupCmd::order() {
  auto group = open<OdDbGroup>(currentGroup.objectId, OdDb::kForWrite);
  if (!group) return;
  const int members = group->numEntities();
  if (members < 2) return kvutPrintf(tooFewToOrder);
  enum { kFrom, kTo, kCount };
  int values[3] = {};
  for (int asked = kFrom; asked <= kCount;) {
    const int lowest = 0, highest = asked == kCount ? members - std::max(values[kFrom], values[kTo]) : members - 1;
    const Text& prompt = asked == kFrom ? askMember : asked == kTo ? askPlace : askCount;
    const Text& outOfRange = asked == kCount ? countOutOfRange : placeOutOfRange;
    int value = 0;
    kvedInitGet(kNoEnter | kAnyText, orderOptions);
    const HostStatus status = kvedGetInt(formatText(prompt, highest), value);
    if (status == RTKWORD && chosenKeyword(orderOptions) == 1) {
      group->reverse();
      return kvutPrintf(reversed);
    }
    if (status != RTNORM && status != RTKWORD) return;
    if (status == RTNORM && value >= lowest && value <= highest) {
      values[asked++] = value;
    } else if (status == RTNORM || asked != kFrom) {
      printfTerminalLsp(outOfRange, highest);
    }
  }
  if (values[kFrom] != values[kTo] && values[kCount]) group->transfer(values[kFrom], values[kTo], values[kCount]);
}
