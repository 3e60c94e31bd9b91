// GROUPEXPLODE: removes the groups of selected objects. GROUPUNNAME: creates an unnamed group of them.
#include "app/command.h"
#include "editor/groups.h"
#include "editor/selection.h"
#include "group/group_info.h"

namespace {

HostStatus selectObjects(SelectionSet& chosen) {
  if (kvedSSGet(L"_L:I", chosen) == RTNORM) return RTNORM;
  return kvedSSGet(L":L:C:P", chosen);
}

class CKvGroupExplodeCmd final : public RxCommand {
  int execute() override {
    SelectionSet chosen;
    if (HostStatus status = selectObjects(chosen); status != RTNORM) return status;
    OdDbObjectIdArray groups;
    for (OdDbObjectId id : chosen.ids()) {
      for (OdDbObjectId group : lmutads::getEntityGroup(id, false)) {
        if (!groups.contains(group)) groups.append(group);
      }
    }
    for (OdDbObjectId group : groups) GroupCore::explodeGroup(group);
    return RTNORM;
  }
};
REGISTER_COMMAND(CKvGroupExplodeCmd);

class CKvGroupUnNameCmd final : public RxCommand {
  int execute() override {
    SelectionSet chosen;
    if (HostStatus status = selectObjects(chosen); status != RTNORM) return status;
    GroupCore::GroupInfo group;
    group.anonymous = true;
    group.selectable = GroupCore::isDefaultSelectable();
    group.memberIds = chosen.ids();
    return GroupCore::createGroup(group, false) == eOk ? RTNORM : RTERROR;
  }
};
REGISTER_COMMAND(CKvGroupUnNameCmd);

}  // namespace
